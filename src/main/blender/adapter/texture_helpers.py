# Helpers for agent code: UV maps and procedural textures. All work on whole pixel grids at once.

import itertools

# Maps the settings of a `paint` call to the session_uid of its image: equal settings share one image and one upload.
_paint_cache = {}
_paint_numbers = itertools.count()


@_helper
def auto_uv(*objects, angle=66.0, margin=0.02):
    meshes = [obj for obj in map(_object, objects) if obj.type == "MESH"]
    for obj in meshes:
        _select_only([obj])
        bpy.ops.object.mode_set(mode="EDIT")
        try:
            bpy.ops.mesh.select_all(action="SELECT")
            bpy.ops.uv.smart_project(angle_limit=math.radians(angle), island_margin=margin)
        finally:
            bpy.ops.object.mode_set(mode="OBJECT")
    return [obj.name for obj in meshes]


def _texture_grid(size):
    if np is None:
        raise RuntimeError("numpy is needed to make textures")
    steps = (np.arange(size) + 0.5) / size
    return np.meshgrid(steps, steps)


def _rgba_grid(values, size):
    """What a texture function returned, as rows of RGBA values."""
    if isinstance(values, tuple):
        channels = list(values)
    else:
        values = np.asarray(values)
        channels = list(np.moveaxis(values, 2, 0)) if values.ndim == 3 else [values]
    if len(channels) not in (1, 3, 4):
        raise ValueError("A texture function must return 1, 3 or 4 channels, not %d." % len(channels))
    channels = (*(channels * 3 if len(channels) == 1 else channels), 1.0)[:4]
    return np.clip(np.stack([np.broadcast_to(channel, (size, size)) for channel in channels], axis=-1), 0, 1)


def _write_pixels(image, pixels, is_data):
    # A change of colour space discards the pixels, so it comes first.
    if is_data:
        image.colorspace_settings.name = "Non-Color"
    image.pixels.foreach_set(pixels.astype(np.float32).ravel())
    image.pack()


def _store_image(name, pixels, is_data=False):
    height, width, _ = pixels.shape
    earlier = bpy.data.images.get(name)
    image = bpy.data.images.new(name, width, height, alpha=True)
    if earlier:
        earlier.user_remap(image)
        bpy.data.images.remove(earlier)
        image.name = name
    _write_pixels(image, pixels, is_data)
    return image


@_helper
def make_texture(name, size, fn, data=False):
    size = _clamp(int(size), 4, TEX_MAX_SIZE)
    return _store_image(name, _rgba_grid(fn(*_texture_grid(size)), size), data)


def _image_node(tree, image, is_data):
    image = bpy.data.images[image] if isinstance(image, str) else image
    if is_data and image.colorspace_settings.name != "Non-Color":
        _write_pixels(image, _float_pixels(image), True)
    node = tree.nodes.new("ShaderNodeTexImage")
    node.image = image
    return node


@_helper
def use_texture(obj, image, normal=None, roughness=None, metalness=None, name=None):
    obj = _object(obj)
    material = bpy.data.materials.new(name or obj.name + "_mat")
    material.use_nodes = True
    tree, inputs = material.node_tree, _principled(material).inputs
    color = _image_node(tree, image, False)
    tree.links.new(color.outputs["Color"], inputs["Base Color"])
    if normal:
        normal_map = tree.nodes.new("ShaderNodeNormalMap")
        tree.links.new(_image_node(tree, normal, True).outputs["Color"], normal_map.inputs["Color"])
        tree.links.new(normal_map.outputs["Normal"], inputs["Normal"])
    for data, socket in ((roughness, "Roughness"), (metalness, "Metallic")):
        if data:
            tree.links.new(_image_node(tree, data, True).outputs["Color"], inputs[socket])
    # Screenshots show the image of the active node.
    tree.nodes.active = color
    obj.data.materials.clear()
    obj.data.materials.append(material)
    obj.data.polygons.foreach_set("material_index", [0] * len(obj.data.polygons))
    return material


def _hash01(x, y, seed):
    mask = 0xFFFFFFFF
    value = (x.astype(np.int64) * 374761393 + y.astype(np.int64) * 668265263 + ((int(seed) * 144665 + 1) & mask)) & mask
    value = ((value ^ (value >> 13)) * 1274126177) & mask
    return ((value ^ (value >> 16)) & 0xFFFFFF) / 0xFFFFFF


def _cell_and_fraction(values, cells):
    scaled = np.asarray(values, dtype=np.float64) * cells
    cell = np.floor(scaled)
    return cell, scaled - cell


def _value_noise(u, v, period, seed):
    (x, across), (y, up) = _cell_and_fraction(u, period), _cell_and_fraction(v, period)
    across, up = across * across * (3 - 2 * across), up * up * (3 - 2 * up)

    def row(y):
        left, right = _hash01(x % period, y % period, seed), _hash01((x + 1) % period, y % period, seed)
        return left * (1 - across) + right * across

    return row(y) * (1 - up) + row(y + 1) * up


@_helper
def tex_noise(u, v, scale=4, octaves=4, seed=0):
    weights = [0.5**octave for octave in range(max(1, int(octaves)))]
    layers = (
        weight * _value_noise(u, v, max(1, int(scale)) * 2**octave, seed + octave)
        for octave, weight in enumerate(weights)
    )
    return sum(layers) / sum(weights)


@_helper
def tex_cells(u, v, cells=8, seed=0):
    cells = max(1, int(cells))
    (x, across), (y, up) = _cell_and_fraction(u, cells), _cell_and_fraction(v, cells)
    nearest = 1.0
    for dx, dy in itertools.product((-1, 0, 1), repeat=2):
        cell = ((x + dx) % cells, (y + dy) % cells)
        nearest = np.minimum(nearest, np.hypot(dx + _hash01(*cell, seed) - across, dy + _hash01(*cell, seed + 77) - up))
    return nearest


@_helper
def tex_ramp(t, stops):
    positions, colors = zip(*sorted(stops, key=lambda stop: stop[0]))
    channels = zip(*map(_srgb_color, colors))
    return np.stack([np.interp(np.clip(t, 0, 1), positions, channel) for channel in channels], axis=-1)


@_helper
def flipbook(name, frame_fn, frames=16, grid=4, frame_size=128, loop=False):
    grid = int(grid)
    if grid not in (2, 4, 8):
        raise ValueError("grid must be 2, 4 or 8 (Roblox flipbook layouts).")
    frames, size = _clamp(int(frames), 1, grid * grid), max(8, int(frame_size))
    side = size * grid
    if side > TEX_MAX_SIZE:
        raise ValueError("The sheet would be %d px wide; Roblox allows 1024. Lower frame_size or grid." % side)
    u, v = _texture_grid(size)
    sheet = np.zeros((side, side, 4))
    for frame in range(frames):
        t = frame / (frames if loop else max(1, frames - 1))
        # Frames run from the top, Blender's rows from the bottom.
        bottom, left = side - (frame // grid + 1) * size, frame % grid * size
        sheet[bottom:bottom + size, left:left + size] = _rgba_grid(frame_fn(u.copy(), v.copy(), t), size)
    image = _store_image(name, sheet)
    print("flipbook %s: %dx%d px, %d frames, layout Grid%dx%d" % (name, side, side, frames, grid, grid))
    return image


def _painted_image(base, top, grain, edge, edges, size, seed):
    def pixels(u, v):
        height = v[:, :, None]
        color = (np.array(base) * (1 - height) + np.array(top) * height) * (0.86 + 0.14 * height)
        color += ((tex_noise(u, v, 28, 2, seed) - 0.5) * 2 * grain)[:, :, None]
        if edges != "none":
            border = np.minimum(v, 1 - v)
            if edges != "v":
                border = np.minimum(border, np.minimum(u, 1 - u))
            color *= (1 - edge * (1 - np.minimum(1, border / 0.07)))[:, :, None]
        return color

    key = (_rounded(base, 3), _rounded(top, 3), grain, edge, edges, int(size), seed)
    image = next((image for image in bpy.data.images if image.session_uid == _paint_cache.get(key)), None)
    if image is None:
        # A name is never used twice: the new image would replace that of another object.
        names = (f"paint_{number}" for number in _paint_numbers)
        image = make_texture(next(name for name in names if name not in bpy.data.images), size, pixels)
        _paint_cache[key] = image.session_uid
    return image


@_helper
def paint(obj, base, top=None, grain=0.08, edge=0.22, edges="v", size=256, seed=0, rough=0.75, metal=0.0):
    obj = _object(obj)
    base = _srgb_color(base)[:3]
    top = [_clamp(value * 1.18 + 0.04, 0, 1) for value in base] if top is None else _srgb_color(top)[:3]
    material = use_texture(obj, _painted_image(base, top, grain, edge, edges, size, seed), name=obj.name + "_paint")
    _set_inputs(material, {"Roughness": rough, "Metallic": metal})
    return obj
