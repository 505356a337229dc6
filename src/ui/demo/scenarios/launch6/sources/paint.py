def rock(u, v):
    base = tex_ramp(tex_noise(u, v, scale=24), [(0.3, (0.1, 0.08, 0.08)), (0.8, (0.3, 0.25, 0.23))])
    veins = abs(tex_noise(u, v, scale=9, octaves=2, seed=3) - 0.5) < 0.012
    cracks = veins & (tex_noise(u, v, scale=5, seed=7) > 1 - 0.35 * 1.6)
    return np.where(cracks[..., None], (1, 0.43, 0.12), base[..., :3])


auto_uv(titan)
roughness = make_texture("TitanRoughness", 4, lambda u, v: 0.85, data=True)
use_texture(titan, make_texture("TitanRock", 512, rock), roughness=roughness)
print(len(titan.data.polygons), "faces")
