for side in (-1, 1):
    cylinder(f"Horn{side}", 0.9, 4.6, (2.8 * side, -1.8, 22.6), stone, top_radius=0, rot=(0, 32 * side, 0))
    sphere(f"Shoulder{side}", (3.3, 3.2, 2.8), (6.6 * side, 0, 17.2), stone, segments=7, rings=4)
sphere("Core", 1.8, (0, -3.4, 14.4), glow)
rbox("Eyes", (3, 0.4, 0.6), (0, -4, 19.9), glow, bevel=0.15)

bevel("Torso", 0.3)
smooth("Chest")
smooth("Head")
titan = join("MagmaTitan", [obj for obj in bpy.data.objects if obj.type == "MESH"])
