export const runPythonDescription = (outputDir: string) =>
  [
    'Run Python in Blender, headless. There is one persistent scene for the whole application: variables and objects survive between calls. Use it to model, UV map, paint and arrange custom 3D assets in a stylised Roblox look, which blender_import then brings into Studio.',
    "bpy, bmesh, math and Vector are defined from the start, and np (numpy) when it is available. Set `result` to return a value; printed output comes back too. Every call ends with a list of the scene's meshes and their sizes, so you can check proportions without seeing them.",
    "Conventions: Z is up, the model's front faces +Y and X is right. 1 Blender unit becomes 1 stud on import unless `scale` is passed. The origin does not matter: the importer re-centres each part. Keep each mesh under about 20k triangles and give objects clear names. Each material becomes a MeshPart, so an object with several materials becomes several.",
    'The import reads the Principled BSDF: Base Color, and image nodes wired to Base Color, Normal (through a Normal Map node), Roughness and Metallic, which become SurfaceAppearance maps of up to 1024 px and need UVs. Emission becomes Neon, Transmission Glass, a high Metallic Metal, and an Alpha below 1 Transparency.',
    'Use only operators that need no viewport (the primitive operators, modifiers, bmesh); view and screen operators do not exist headless.',
    'Rigs: an armature whose deform bones move meshes through Armature modifiers and vertex groups named after the bones (up to 4 influences per vertex, 120 bones) imports as a skinned rig, and blender_import can bake actions to Roblox animation clips. The rest pose is what gets exported.',
    'Helpers are predefined. Their shapes are rounded, smooth-shaded and UV-mapped, so that models do not turn out as stacked cubes; rot is in degrees:',
    '- mat(name, "#hex", rough, metal, emit); rbox(name, size, loc, material, bevel), a rounded box; sphere(name, radius, loc, material); capsule(name, radius, length, loc, material, axis); limb(name, a, b, r0, r1, material), a tapered bar between two points; cylinder(name, radius, depth, loc, material, top_radius); lathe(name, profile, loc, material), which spins (radius, height) points for vases, barrels, bottles and columns; tube(name, points, radius, material), a pipe along a path; paint(obj, "#base", "#top"), a hand-painted gradient texture in one call; bevel(obj, width); smooth(obj); join(name, *objects).',
    '- look("front", "right") prints a shaded ASCII view with its scale, to judge silhouette and proportions without image input. Every run ends with Notes about blocky boxes, floating parts and scale: act on them.',
    '- auto_uv(obj); make_texture(name, size, fn(u, v)), with data=True for normal, roughness and metalness maps; use_texture(obj, image, normal=, roughness=, metalness=); tex_noise(u, v, scale), tex_cells(u, v, cells) and tex_ramp(t, stops).',
    '- flipbook(name, frame_fn(u, v, t), frames, grid, frame_size) renders a ParticleEmitter sprite sheet, to be sent with blender_upload_image.',
    '- vfx_arc, vfx_ring, vfx_cone, vfx_swirl, vfx_shell and vfx_surface build emissive effect meshes.',
    `Sandbox: no launching programs and no network. Write files only to ${outputDir} . When the user wants a .blend file, save it there with bpy.ops.wm.save_as_mainfile(filepath=...).`,
    'The first call can take 30 s or more while Blender starts. This tool never touches the Roblox place; blender_import does.',
  ].join('\n')

export const SCREENSHOT_DESCRIPTION =
  'Render the Blender scene in flat Workbench shading with material colours and return the image, to check shape and proportions before importing. The views are iso (the default), front, back, left, right and top; several views come back as a grid in one image. The image enters your context, so ask for what you need (1 to 4 views, size 256 to 768). Front is the +Y side of the model. Faces show from their front only, as in Roblox. Returns an error when the scene has no visible meshes.'

export const IMPORT_DESCRIPTION = [
  "Bring the Blender scene's meshes into the open Studio place as ONE Model of MeshParts, uploaded as mesh assets owned by the signed-in Studio user. This is an upload to their Roblox account.",
  'Each material becomes a MeshPart with its Base Color, or with a SurfaceAppearance when the material uses image textures.',
  'Importing the same `name` again under the same parent renews the previous import where it stands, also where the user has moved it; only another `position` or `rotation_y` than before moves it. What was put into it stays, such as scripts and welds, and so does each property of a part that was changed in Studio, until Blender changes it as well. Parts that the new import lacks are removed, unless something was put into them. Copies are left as they are. Unchanged meshes and images are not uploaded again.',
  "`objects` limits the import to some objects; otherwise every visible mesh is imported. `position` is where the model's bottom centre lands, in studs; without it a new model is dropped in front of the camera on the ground. `rotation_y` is in degrees: with 0 the model's front looks to -Z, with 90 to -X.",
  'Textures follow the material nodes. `textures: false` ignores them, and `texture_size` caps the image resolution (default 512, at most 1024).',
  "When the meshes are skinned to an armature, the model is rigged: bones on every MeshPart, an AnimationController and an Animator. `animations` lists Blender action names to bake and upload as Animation assets; true bakes the armature's current action. `fps` and `loop` adjust the clips; leave `fps` out to keep the original speed.",
  'Check the result with screen_capture afterwards. Tell the user what was uploaded. Roblox processes and moderates uploads, so a fresh asset can show in this session before it is final.',
].join('\n')

export const UPLOAD_IMAGE_DESCRIPTION =
  "Upload one image of the Blender scene (an entry of bpy.data.images, such as a flipbook sheet from flipbook or a texture from make_texture) to the signed-in Studio user's Roblox account as an Image asset, and return its rbxassetid. It is meant for ParticleEmitter textures, decals and UI images. A flipbook sheet is a Grid2x2, Grid4x4 or Grid8x8 layout (set the ParticleEmitter's FlipbookLayout to match), with frames running left to right and top to bottom. Images larger than `size` are scaled down (at most 1024). Uploading the same pixels again reuses the earlier asset."
