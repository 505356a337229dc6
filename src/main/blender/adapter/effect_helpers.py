# Helpers for agent code: glowing surfaces for slashes, shock waves and auras.


@_helper
def vfx_surface(name, point, columns=32, rows=1, rgba=(1.0, 0.55, 0.15, 1.0), emission=3.0, double_sided=True):
    columns, rows = max(1, int(columns)), max(1, int(rows))
    uvs = [[(column / columns, row / rows) for column in range(columns + 1)] for row in range(rows + 1)]
    points = [[(point(*uv), uv) for uv in line] for line in uvs]
    mesh = _new_mesh()
    # Blender refuses a second face over the same vertices, so the back has vertices of its own.
    for direction in (1, -1) if double_sided else (1,):
        grid = [[(mesh.verts.new(position), uv) for position, uv in line] for line in points]
        for near, far in zip(grid, grid[1:]):
            for column in range(columns):
                _add_face(mesh, [near[column], near[column + 1], far[column + 1], far[column]][::direction])
    return _shape(name, mesh, vfx_material(name + "_mat", rgba, emission))


def _around_z(turns, radius, height):
    return math.cos(math.tau * turns) * radius, math.sin(math.tau * turns) * radius, height


def _turned_over(obj):
    """For a surface whose points run such that the front of each face would look inward or down."""
    obj.data.flip_normals()
    return obj


def _between(start, end, share):
    return start if end is None else start + (end - start) * share


@_helper
def vfx_ring(name, radius, width=0.5, height=0.0, top_radius=None, segments=48, **surface):
    def point(u, v):
        if height == 0:
            return _around_z(u, radius + (v - 0.5) * width, 0)
        return _around_z(u, _between(radius, top_radius, v), height * v)

    ring = vfx_surface(name, point, segments, 1, **surface)
    return _turned_over(ring) if height == 0 else ring


@_helper
def vfx_arc(name, radius, width, sweep=160.0, segments=32, taper=True, **surface):
    def point(u, v):
        angle = math.radians(sweep) * (u - 0.5)
        distance = radius + (v - 0.5) * width * (math.sin(math.pi * u) if taper else 1)
        return math.sin(angle) * distance, math.cos(angle) * distance, 0

    return vfx_surface(name, point, segments, 1, **surface)


@_helper
def vfx_cone(name, radius, height, tip_radius=0.0, segments=32, **surface):
    def point(u, v):
        return _around_z(u, _between(radius, tip_radius, v), height * v)

    return vfx_surface(name, point, segments, 1, **surface)


@_helper
def vfx_swirl(name, radius, height, width, turns=1.5, top_radius=None, segments=96, **surface):
    def point(u, v):
        return _around_z(turns * u, _between(radius, top_radius, u), height * u + (v - 0.5) * width)

    return vfx_surface(name, point, segments, 1, **surface)


@_helper
def vfx_shell(name, radius, segments=32, rings=16, dome=False, **surface):
    def point(u, v):
        polar = v * (math.pi / 2 if dome else math.pi)
        return _around_z(u, math.sin(polar) * radius, math.cos(polar) * radius)

    return _turned_over(vfx_surface(name, point, segments, rings, **surface))
