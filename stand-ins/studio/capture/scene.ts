/** What the viewport shows, as the place describes it. */

export type Rgb = [number, number, number]

/** A position and then a rotation, row by row. */
export type Frame = number[]

export interface ScenePart {
  at: Frame
  size: [number, number, number]
  color: Rgb
  alpha: number
  shape: string
  glows?: true
  decal?: true
}

type Box = [x: number, y: number, width: number, height: number]

interface Stroke {
  color: Rgb
  width: number
  alpha: number
}

export interface SceneElement {
  box: Box
  color: Rgb
  alpha: number
  radius?: number
  border?: Rgb
  stroke?: Stroke
  gradient?: { angle: number; stops: { at: number; color: Rgb }[] }
  rotation: number
  clip?: Box
  text?: {
    /** Where it may stand: inside the element's padding. */
    box: Box
    lines: string[]
    size: number
    color: Rgb
    alpha: number
    stroke?: Stroke
    x: string
    y: string
    bold?: true
  }
  image?: { tint: Rgb; alpha: number }
}

export interface Scene {
  /** Nothing is drawn then. */
  isCovered: boolean
  width: number
  height: number
  camera: Frame
  /** How much of the world half the picture's height shows, for each stud of distance. */
  slope: number
  hour: number
  brightness: number
  ambient: Rgb
  parts: ScenePart[]
  elements: SceneElement[]
}
