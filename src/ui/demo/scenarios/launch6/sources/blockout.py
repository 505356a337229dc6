stone = mat("Stone", "#2e2624", rough=0.9)
glow = mat("Glow", "#ff6e1e", rough=0.4, emit=4)

rbox("Torso", (7, 5, 6), (0, 0, 10), stone, bevel=1.2)
rbox("Chest", (11, 7, 6.5), (0, -0.4, 15), stone, bevel=1.6, rot=(8, 0, 0))
rbox("Head", (4.4, 4.4, 4), (0, -1.8, 19.6), stone, bevel=0.9)
for side in (-1, 1):
    limb(f"Arm{side}", (6.8 * side, 0, 15.6), (9.6 * side, -2, 6.4), 1.8, 2.7, stone)
    limb(f"Leg{side}", (2.2 * side, 0, 8), (3.6 * side, 0, 1.8), 1.8, 2.4, stone)

look("front")
