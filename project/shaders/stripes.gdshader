// Loading bar: slanted stripes drift to the right. Alpha stays, it holds the round corners.
shader_type canvas_item;

void vertex() {
	UV = VERTEX; // the panel has no UVs
}

void fragment() {
	float along = mod(UV.x + UV.y - 40.0 * TIME, 44.0); // two stripes of 22 units
	float stripe = clamp(min(along, 22.0 - along) + 0.5, 0.0, 1.0);
	COLOR.rgb *= 1.0 + 0.12 * stripe;
}
