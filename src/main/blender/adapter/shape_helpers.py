# Helpers for agent code: rounded, smooth-shaded shapes with UVs. Faces are wound so that they point outward.

import itertools

_EPSILON = 0.000001
_ORIGIN = (0, 0, 0)


def _new_mesh():
    mesh = bmesh.new()
    mesh.loops.layers.uv.new("UVMap")
    return mesh


def _add_face(mesh, corners):
    """`corners` are pairs of a vertex and its UV."""
    vertices, uvs = zip(*corners)
    layer = mesh.loops.layers.uv[0]
    for loop, uv in zip(mesh.faces.new(vertices).loops, uvs):
        loop[layer].uv = uv


def _shade(mesh, angle):
    mesh.normal_update()
    for face in mesh.faces:
        face.smooth = True
    for edge in mesh.edges:
        edge.smooth = edge.calc_face_angle(0) <= math.radians(angle)


def _link_object(name, mesh, material, loc=_ORIGIN, rot=_ORIGIN):
    data = bpy.data.meshes.new(name)
    mesh.to_mesh(data)
    mesh.free()
    if material:
        data.materials.append(bpy.data.materials[material] if isinstance(material, str) else material)
    obj = bpy.data.objects.new(name, data)
    obj.location = loc
    obj.rotation_euler = [math.radians(degrees) for degrees in rot]
    bpy.context.scene.collection.objects.link(obj)
    return obj


def _shape(name, mesh, material, loc=_ORIGIN, rot=_ORIGIN, angle=35):
    _shade(mesh, angle)
    return _link_object(name, mesh, material, loc, rot)


def _path_fractions(points):
    """For each point, the share of the path's length that lies before it."""
    lengths = [0, *itertools.accumulate(math.dist(a, b) for a, b in zip(points, points[1:]))]
    return [length / (lengths[-1] or 1) for length in lengths]


def _connect_rings(mesh, lower, upper, lower_v, upper_v):
    """Faces between two rings of vertices. A ring of one vertex is a pole."""
    steps = max(len(lower), len(upper))
    if steps == 1:
        return

    def edge(ring, step, v):
        if len(ring) == 1:
            return [(ring[0], ((step + 0.5) / steps, v))]
        return [(ring[step], (step / steps, v)), (ring[(step + 1) % steps], ((step + 1) / steps, v))]

    for step in range(steps):
        _add_face(mesh, edge(lower, step, lower_v) + edge(upper, step, upper_v)[::-1])


def _circle(segments):
    steps = max(3, int(segments))
    return [(math.cos(math.tau * step / steps), math.sin(math.tau * step / steps)) for step in range(steps)]


def _revolve(profile, segments):
    """Spins (radius, height) points, given from bottom to top, around Z."""
    # A repeated point, as in a capsule of length 0, would give faces without an area.
    profile = [point for point, last in zip(profile, [None, *profile]) if not last or math.dist(point, last) > _EPSILON]
    mesh, circle = _new_mesh(), _circle(segments)
    rings = [
        [mesh.verts.new((x * radius, y * radius, height)) for x, y in (circle if radius >= _EPSILON else [(0, 0)])]
        for radius, height in profile
    ]
    v = _path_fractions(profile)
    for index in range(len(rings) - 1):
        _connect_rings(mesh, rings[index], rings[index + 1], v[index], v[index + 1])
    return mesh


def _arc(radius, height, start, end, steps):
    """Profile points on a circle around (0, height), between two latitudes in degrees."""
    angles = [math.radians(start + (end - start) * step / steps) for step in range(steps + 1)]
    return [(radius * math.cos(angle), height + radius * math.sin(angle)) for angle in angles]


def _round_edges(mesh, width, segments):
    bmesh.ops.bevel(
        mesh, geom=mesh.edges[:], offset=width, segments=max(1, int(segments)), profile=0.5, affect="EDGES", material=-1
    )


@_helper
def lathe(name, profile, loc=_ORIGIN, material=None, segments=24, caps=True, rot=_ORIGIN, angle=35):
    points = [(max(0, radius), height) for radius, height in profile]
    if len(points) < 2:
        raise ValueError("lathe needs at least two (radius, height) points.")
    if caps:
        points = [(0, points[0][1]), *points, (0, points[-1][1])]
    return _shape(name, _revolve(points, segments), material, loc, rot, angle)


@_helper
def sphere(name, radius, loc=_ORIGIN, material=None, segments=20, rings=12, rot=_ORIGIN):
    mesh = _revolve(_arc(1, 0, -90, 90, max(2, int(rings))), segments)
    bmesh.ops.scale(mesh, vec=radius if hasattr(radius, "__len__") else (radius,) * 3, verts=mesh.verts[:])
    return _shape(name, mesh, material, loc, rot)


@_helper
def capsule(name, radius, length, loc=_ORIGIN, material=None, axis="Z", segments=16, rings=6, rot=_ORIGIN):
    rings = max(1, int(rings))
    mesh = _revolve(_arc(radius, -length / 2, -90, 0, rings) + _arc(radius, length / 2, 0, 90, rings), segments)
    if axis.upper() == "X":
        mesh.transform(Matrix.Rotation(math.pi / 2, 4, "Y"))
    elif axis.upper() == "Y":
        mesh.transform(Matrix.Rotation(-math.pi / 2, 4, "X"))
    return _shape(name, mesh, material, loc, rot)


@_helper
def cylinder(name, radius, depth, loc=_ORIGIN, material=None, top_radius=None, segments=20, rot=_ORIGIN, bevel=0.0):
    top, half = radius if top_radius is None else top_radius, depth / 2
    cut = max(0, min(bevel, 0.9 * radius, 0.9 * top, 0.9 * half))
    profile = [(0, -half), (radius - cut, -half), (radius, cut - half), (top, half - cut), (top - cut, half), (0, half)]
    return lathe(name, profile, loc, material, segments, caps=False, rot=rot)


@_helper
def limb(name, a, b, r0, r1=None, material=None, segments=12):
    span = Vector(b) - Vector(a)
    if span.length < _EPSILON:
        raise ValueError("limb needs two different points.")
    mesh = _revolve(_arc(r0, 0, -90, 0, 5) + _arc(r0 if r1 is None else r1, span.length, 0, 90, 5), segments)
    mesh.transform(Vector((0, 0, 1)).rotation_difference(span).to_matrix().to_4x4())
    return _shape(name, mesh, material, a)


@_helper
def rbox(name, size, loc=_ORIGIN, material=None, bevel=0.06, segments=3, rot=_ORIGIN):
    mesh = _new_mesh()
    bmesh.ops.create_cube(mesh, size=1)
    bmesh.ops.scale(mesh, vec=size, verts=mesh.verts[:])
    mesh.normal_update()
    radius = min(bevel, 0.48 * min(size))
    if radius > 0.00001:
        _round_edges(mesh, radius, segments)
        mesh.normal_update()
    layer = mesh.loops.layers.uv[0]
    for face in mesh.faces:
        facing = max(range(3), key=lambda axis: abs(face.normal[axis]))
        for loop in face.loops:
            loop[layer].uv = [loop.vert.co[axis] / (size[axis] or 1) + 0.5 for axis in range(3) if axis != facing]
    return _shape(name, mesh, material, loc, rot, 45)


def _tube_frames(points):
    """A normal and a binormal for each point, carried along the path so that the tube does not twist."""
    normal = None
    for index in range(len(points)):
        span = points[min(index + 1, len(points) - 1)] - points[max(index - 1, 0)]
        tangent = span.normalized() if span.length else Vector((0, 0, 1))
        if normal is None:
            normal = Vector((1, 0, 0) if abs(tangent.z) >= 0.9 else (0, 0, 1))
        normal = normal - normal.project(tangent)
        normal = (normal if normal.length > _EPSILON else tangent.orthogonal()).normalized()
        yield normal, tangent.cross(normal)


@_helper
def tube(name, points, radius, material=None, radius_end=None, segments=10, closed_ends=True):
    points = [Vector(point) for point in points]
    if len(points) < 2:
        raise ValueError("tube needs at least two points.")
    growth = 0 if radius_end is None else radius_end - radius
    mesh, circle, v = _new_mesh(), _circle(segments), _path_fractions(points)
    rings = [
        [mesh.verts.new(point + (normal * x + binormal * y) * (radius + growth * along)) for x, y in circle]
        for point, along, (normal, binormal) in zip(points, v, _tube_frames(points))
    ]
    for index in range(len(rings) - 1):
        _connect_rings(mesh, rings[index], rings[index + 1], v[index], v[index + 1])
    if closed_ends:
        for point, ring in ((points[0], rings[0][::-1]), (points[-1], rings[-1])):
            center = mesh.verts.new(point)
            for vertex, following in zip(ring, ring[1:] + ring[:1]):
                _add_face(mesh, [(corner, (0.5, 0.5)) for corner in (center, vertex, following)])
    return _shape(name, mesh, material)


def _reshade(obj, angle, change=lambda mesh: None):
    obj = _object(obj)
    mesh = bmesh.new()
    mesh.from_mesh(obj.data)
    change(mesh)
    _shade(mesh, angle)
    mesh.to_mesh(obj.data)
    mesh.free()
    obj.data.update()
    return obj


@_helper
def bevel(obj, width=0.05, segments=2, angle=35):
    return _reshade(obj, angle, lambda mesh: _round_edges(mesh, width, segments))


@_helper
def smooth(obj, angle=35):
    return _reshade(obj, angle)


@_helper
def join(name, *objects):
    parts = [_object(obj) for entry in objects for obj in (entry if isinstance(entry, (list, tuple)) else [entry])]
    if not parts:
        raise ValueError("join needs at least one object.")
    _select_only(parts)
    if len(parts) > 1:
        bpy.ops.object.join()
    parts[0].name = name
    return parts[0]
