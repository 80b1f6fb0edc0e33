#pragma once

#include "older/KV_Matrix.h"

/// Camera that owner-drawn content reads.
class KV_Camera_Double_Data : public KV_Shared_Data {
public:
    KV_Shared_Data* copy() const override { return new KV_Camera_Double_Data(*this); }
    /// Keeps the up vector.
    void set_position(const KV_Point_D& newPosition, const KV_Point_D& newTarget) {
        position = newPosition;
        target = newTarget;
    }
    void set_position(const KV_Point_D& newPosition, const KV_Point_D& newTarget, const KV_Vector_D& newUp) {
        set_position(newPosition, newTarget);
        up = newUp;
    }
    void set_field(double width, double height) {
        field_width = width;
        field_height = height;
    }
    void set_ortho_range(double range) { ortho_range = range; }

    KV_Point_D position{0, 0, 1}, target;
    KV_Vector_D up{0, 1, 0};
    double field_width = 1, field_height = 1, ortho_range = 1;
    int projection = 1; ///< 0 perspective
    bool stretch = false;
    float depth_factor = 0;

    /// The target goes to the origin; x to the side, y up, z along the sight, away from the eye.
    KV_Matrix viewing_matrix() const;
};

/// Empty until `allocate` puts a new record in.
class KV_Camera : public KV_Handle<KV_Camera_Double_Data> {
public:
    KV_Camera() = default;
    void allocate() { reset(new KV_Camera_Double_Data); }
};
