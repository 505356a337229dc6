# Warnings about the model, which end every run.

import itertools


def _gap(box, other):
    return math.hypot(*(max(0, box[0][axis] - other[1][axis], other[0][axis] - box[1][axis]) for axis in range(3)))


def _floating_parts(boxes, threshold, axis):
    """Each part that is further than the threshold from all others, with its distance to the nearest."""
    # Sorted along the model's longest side, so that each part is compared with its neighbours only.
    parts = sorted(boxes.items(), key=lambda part: part[1][0][axis])
    joined = set()
    for index, (name, box) in enumerate(parts):
        for other_name, other in itertools.islice(parts, index + 1, None):
            if other[0][axis] - box[1][axis] > threshold:
                break
            if not {name, other_name} <= joined and _gap(box, other) <= threshold:
                joined |= {name, other_name}
    for name, box in boxes.items():
        if name not in joined and len(boxes) > 1:
            yield "%s (%.2f away)" % (name, min(_gap(box, other) for other in boxes.values() if other is not box))


def _scene_notes():
    objects = _mesh_objects()
    if not objects:
        return []
    triangles = {obj.name: _triangle_count(_evaluated(obj).data) for obj in objects}
    boxes = {obj.name: _bounds(_world_corners(obj)) for obj in objects}
    low, high = map(Vector, _bounds(corner for box in boxes.values() for corner in box))
    extent = high - low
    notes = []

    heavy = [name for name, count in triangles.items() if count > MAX_PART_TRIANGLES]
    if heavy:
        notes.append(
            "Over the 20,000 triangle cap for one mesh: %s. Decimate or split before importing." % ", ".join(heavy[:4])
        )
    plain = list(triangles.values()).count(12)
    if len(objects) >= 4 and plain >= 0.6 * len(objects):
        notes.append(
            "%d of %d parts are plain 12-triangle boxes, which reads as blocky. "
            "Use rbox (rounded), capsule, limb, sphere or lathe for rounded forms." % (plain, len(objects))
        )
    longest_axis = extent[:].index(max(extent))
    floating = list(itertools.islice(_floating_parts(boxes, max(0.02, 0.03 * extent.length), longest_axis), 4))
    if floating:
        notes.append(
            "Not touching any other part: %s. Move it so it joins the model, or it will float." % ", ".join(floating)
        )
    if max(extent) < 0.3:
        notes.append("The whole model is under 0.3 units; imports are 1 unit = 1 stud, so scale it up (or pass scale).")
    elif max(extent) > 300:
        notes.append("The whole model is over 300 units; imports are 1 unit = 1 stud, so scale it down (or pass scale).")
    return notes
