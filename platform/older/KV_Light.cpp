/*
 * Creates the light's record and seeds its transformed fields with the untransformed values, so
 * they are filled before anything transforms the light.
 */
#include "older/KV_Light.h"

KV_Light::KV_Light(int kind, const KV_Point& position, const KV_Point& direction) : KV_Handle(new KV_Light_Data(kind)) {
    KV_Light_Data& light = *object();
    light.position = light.transformed_position = position;
    light.direction = light.transformed_direction = direction;
    KV_Vector_D unit{direction.x, direction.y, direction.z};
    unit.normalize();
    light.unit_direction = {float(unit.x), float(unit.y), float(unit.z)};
}
