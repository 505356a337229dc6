// What the adapter's /export answers: everything in Roblox's space and in studs, with indices counted from 0.

/** x, y, z, then the quaternion qx, qy, qz, qw. */
export type Pose = number[]

export interface BlenderBone {
  name: string
  /** An earlier entry of the same list, or -1. */
  parent: number
  /** The rest pose, relative to the part's centre. */
  cf: Pose
}

/** One object's triangles of one material. */
export interface BlenderPart {
  name: string
  /** The object's name. The part's name may have the material's as well. */
  object: string
  color: number[]
  triangles: number
  center: number[]
  size: number[]
  /** Relative to `center`. */
  positions: number[][]
  uvs: number[][]
  normals: number[][]
  /** Three corners each; a corner is the indices of its position, UV and normal. */
  faces: number[][][]
  transparency: number
  robloxMaterial: 'Neon' | 'Glass' | 'Metal' | null
  /** Keys of the export's images. */
  maps?: Partial<Record<'color' | 'normal' | 'roughness' | 'metalness', string>>
  /** The colour map has transparent pixels. */
  alpha?: boolean
  bones?: BlenderBone[]
  /** For each position, its bones with their weights. */
  skin?: [bone: number, weight: number][][]
}

export interface BlenderImage {
  w: number
  h: number
  /** 1, 3 or 4 channels. */
  ch: number
  /** The pixel bytes, rows from the top. */
  b64: string
  /** The image's name in Blender. */
  source?: string
}

export interface BlenderClip {
  name: string
  /** In seconds, like `t`. */
  length: number
  loop: boolean
  /** One pose for each bone: its offset from the rest pose. */
  frames: { t: number; poses: Pose[] }[]
}

export interface BlenderExport {
  parts: BlenderPart[]
  triangles: number
  warnings: string[]
  images?: Record<string, BlenderImage>
  animations?: BlenderClip[]
}
