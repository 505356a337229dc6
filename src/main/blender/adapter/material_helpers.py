# Helpers for agent code: materials, and what all helpers share.

import re


def _object(obj):
    """An object, given as itself or by its name."""
    if not isinstance(obj, str):
        return obj
    if obj not in bpy.data.objects:
        raise ValueError("No such object: " + obj)
    return bpy.data.objects[obj]


def _select_only(objects):
    view_layer = bpy.context.view_layer
    view_layer.update()
    for other in view_layer.objects:
        other.select_set(other in objects)
    view_layer.objects.active = objects[0]


def _srgb_color(color):
    """Red, green, blue and alpha from a hex text or a tuple."""
    if not isinstance(color, str):
        return (*color, 1.0)[:4]
    digits = color.strip().lstrip("#")
    if len(digits) == 3:
        digits = "".join(digit * 2 for digit in digits)
    if not re.fullmatch("[0-9a-fA-F]{6}", digits):
        raise ValueError("A colour is a hex text such as '#c8783c', or an (r, g, b) tuple from 0 to 1; got %r." % color)
    return (*(byte / 255 for byte in bytes.fromhex(digits)), 1.0)


def _srgb_to_linear(value):
    return value / 12.92 if value <= 0.04045 else ((value + 0.055) / 1.055) ** 2.4


def _set_inputs(material, values):
    material.use_nodes = True
    inputs = _principled(material).inputs
    for name, value in values.items():
        inputs[name].default_value = value
    return material


def _named_material(name):
    return bpy.data.materials.get(name) or bpy.data.materials.new(name)


@_helper
def mat(name, color, rough=0.7, metal=0.0, emit=0.0, alpha=None):
    *rgb, own_alpha = _srgb_color(color)
    linear = (*map(_srgb_to_linear, rgb), 1.0)
    material = _named_material(name)
    material.diffuse_color = (*linear[:3], own_alpha)
    if emit:
        _set_inputs(material, {"Emission Color": linear})
    return _set_inputs(material, {
        "Base Color": linear,
        "Roughness": rough,
        "Metallic": metal,
        "Emission Strength": emit,
        "Alpha": own_alpha if alpha is None else alpha,
    })


@_helper
def vfx_material(name, rgba=(1.0, 0.55, 0.15, 1.0), emission=3.0):
    color = (*rgba[:3], 1.0)
    return _set_inputs(_named_material(name), {
        "Base Color": color,
        "Emission Color": color,
        "Emission Strength": emission,
        "Alpha": rgba[3] if len(rgba) > 3 else 1.0,
    })
