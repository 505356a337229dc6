# Shaded ASCII views of the scene, for models that read no images.

import contextlib

_RAMP = ".:-=+*#%@"
_MAX_ROWS = 36


def _world_triangles(objects):
    triangles = []
    with contextlib.ExitStack() as undo:
        _enable(undo, objects)
        for obj in objects:
            with _evaluated_mesh(obj) as (evaluated, mesh):
                order = _corner_order(evaluated.matrix_world)
                points = [evaluated.matrix_world @ vertex.co for vertex in mesh.vertices]
                mesh.calc_loop_triangles()
                triangles += [[points[face.vertices[corner]] for corner in order] for face in mesh.loop_triangles]
    return triangles


def _project(triangles, view):
    """The triangles that face the camera, each as its (x, y, depth) corners and its character."""
    toward = Vector(VIEWS[view]).normalized()
    right = (-toward).cross(Vector((0, 1, 0) if abs(toward.z) > 0.99 else (0, 0, 1))).normalized()
    up = right.cross(-toward).normalized()
    light = (-0.35 * right + 0.55 * up + 0.8 * toward).normalized()
    camera = Matrix((right, up, toward))
    projected = []
    for a, b, c in triangles:
        normal = (b - a).cross(c - a)
        if normal.length >= 1e-12 and normal.normalized().dot(toward) >= -0.2:
            shade = max(0, normal.normalized().dot(light))
            projected.append(([(camera @ corner)[:] for corner in (a, b, c)], _RAMP[min(8, int(shade * 9))]))
    return projected


def _covered_cells(corners, columns, rows):
    """Column, row and depth of each cell whose centre lies in a triangle. Cell centres have whole coordinates."""
    (ax, ay, az), (bx, by, bz), (cx, cy, cz) = corners
    area = (by - cy) * (ax - cx) + (cx - bx) * (ay - cy)
    if abs(area) < 1e-12:
        return

    def between(values, count):
        return range(max(0, math.floor(min(values))), min(count, math.ceil(max(values)) + 1))

    for y in between((ay, by, cy), rows):
        for x in between((ax, bx, cx), columns):
            first = ((by - cy) * (x - cx) + (cx - bx) * (y - cy)) / area
            second = ((cy - ay) * (x - cx) + (ax - cx) * (y - cy)) / area
            third = 1 - first - second
            if min(first, second, third) >= -0.000001:
                yield x, y, first * az + second * bz + third * cz


def _ascii_view(triangles, view, columns):
    projected = _project(triangles, view)
    if not projected:
        return "(nothing to show in the %s view)" % view
    (left, bottom, _), (right, top, _) = _bounds(corner for corners, _ in projected for corner in corners)
    width, height = max(right - left, 0.000001), max(top - bottom, 0.000001)
    # A character is about twice as tall as it is wide.
    cell = width / columns
    rows = max(1, math.ceil(height / (2 * cell)))
    if rows > _MAX_ROWS:
        cell, rows = height / (2 * _MAX_ROWS), _MAX_ROWS
        columns = max(1, math.ceil(width / cell))

    nearest = [[(-math.inf, " ")] * columns for _ in range(rows)]
    for corners, character in projected:
        on_grid = [((x - left) / cell - 0.5, (top - y) / (2 * cell) - 0.5, depth) for x, y, depth in corners]
        for column, row, depth in _covered_cells(on_grid, columns, rows):
            if depth > nearest[row][column][0]:
                nearest[row][column] = (depth, character)
    header = "%s view: %.2f wide x %.2f tall (1 column = %.2f units, 1 row = %.2f)"
    lines = ["".join(character for _, character in row).rstrip() for row in nearest]
    return "\n".join([header % (view, width, height, cell, 2 * cell), *lines])


@_helper
def look(*views, cols=44, objects=None):
    meshes = _mesh_objects(objects and [obj if isinstance(obj, str) else obj.name for obj in objects])
    if not meshes:
        print("(the scene has no visible meshes)")
        return
    triangles = _world_triangles(meshes)
    for view in views or ("front", "right"):
        if view not in VIEWS:
            raise ValueError(_unknown_view(view))
        print(_ascii_view(triangles, view, _clamp(int(cols), 16, 80)))
