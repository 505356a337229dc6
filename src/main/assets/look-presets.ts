/** Property values by name. A text is a colour. */
export type LookValues = Record<string, number | string>

/** The image ids of a skybox's six faces. */
type SkyboxIds = Record<'Ft' | 'Lf' | 'Bk' | 'Rt' | 'Up' | 'Dn', string>

/**
 * One mood for a whole place. The four value groups and the sky end up as Luau assignments, with
 * each key written out unchanged as a property name, so a misspelt key passes the type check and
 * fails only in Studio. Applying a look sets just the listed properties on objects that may
 * already exist. The presets therefore fill in the same keys in each group; a key left out would
 * keep the value of the look applied before.
 */
export interface LookPreset {
  /**
   * Searched together with the tags, and printed by the snippet once the look is applied.
   */
  id: string
  /** Further words that find the look. */
  tags: string
  /**
   * Shown to the agent but not searched. "moonlit" stands only in the summary of the night look,
   * so it finds nothing; "moon" is a tag and does.
   */
  summary: string
  /**
   * Set on the Lighting service itself. ClockTime is in hours with a decimal fraction, so 17.4
   * means 17:24.
   */
  lighting: LookValues
  /**
   * Goes to the Atmosphere object under Lighting, which the snippet creates if there is none.
   */
  atmosphere: LookValues
  bloom: LookValues
  /**
   * Values for a ColorCorrectionEffect. Contrast and Saturation are offsets around 0, so the -0.2
   * of the spooky look takes colour away.
   */
  color: LookValues
  /**
   * Without it the snippet still makes sure that a Sky exists, but sets nothing on it.
   */
  sky?: SkyboxIds
}

/**
 * Ids must be digits only, because they are written into the Luau without quotes, as numbers.
 * Faces are picked by key, so their order here has no effect, but the six belong together: a face
 * from another set would show a seam.
 */
const REAL_DAY_SKY: SkyboxIds = {
  Ft: '72025702742845',
  Lf: '102153216445402',
  Bk: '80416957454366',
  Rt: '134901959462861',
  Up: '138791870248220',
  Dn: '80900199016226',
}

/**
 * Belongs to a look whose ClockTime is 17.4, so the light comes from a low sun.
 */
const REAL_SUNSET_SKY: SkyboxIds = {
  Ft: '138735700382653',
  Lf: '105485585535633',
  Bk: '135297657681971',
  Rt: '121726162881943',
  Up: '84058670957074',
  Dn: '89377330642789',
}

/**
 * Used with a midday ClockTime; the darkness of that look comes from its low Brightness and dark
 * ambient colours.
 */
const REAL_NIGHT_SKY: SkyboxIds = {
  Ft: '97905280824815',
  Lf: '79203285694449',
  Bk: '115060777355401',
  Rt: '102053355240561',
  Up: '124205635873750',
  Dn: '133579311902629',
}

/** Looks that fit a search equally well keep this order. */
export const LOOK_PRESETS: readonly LookPreset[] = [
  {
    id: 'sunny',
    tags: 'day bright cartoon default happy daytime',
    summary: 'Bright cartoon daytime: warm sun, saturated colours, light haze.',
    lighting: {
      ClockTime: 14,
      Brightness: 3,
      Ambient: '#6e7a8c',
      OutdoorAmbient: '#8fa0b8',
      ColorShift_Top: '#fff1d6',
      ExposureCompensation: 0,
    },
    atmosphere: { Color: '#c7dcf5', Decay: '#f2e8d0', Density: 0.25, Offset: 0.1, Glare: 0, Haze: 0.6 },
    bloom: { Intensity: 0.25, Size: 24, Threshold: 1.6 },
    color: { Brightness: 0, Contrast: 0.08, Saturation: 0.25, TintColor: '#fffaf0' },
  },
  {
    id: 'realistic',
    tags: 'natural photoreal photo realistic clear day blue sky clouds',
    summary: 'Natural clear day: photographic cloud sky, neutral colours, light haze.',
    lighting: {
      ClockTime: 14,
      Brightness: 3,
      Ambient: '#707880',
      OutdoorAmbient: '#8a96a6',
      ColorShift_Top: '#fff4e0',
      ExposureCompensation: 0,
    },
    atmosphere: { Color: '#c4d6ea', Decay: '#e8e2d4', Density: 0.28, Offset: 0.1, Glare: 0, Haze: 0.8 },
    bloom: { Intensity: 0.2, Size: 24, Threshold: 1.7 },
    color: { Brightness: 0, Contrast: 0.06, Saturation: 0.05, TintColor: '#fffcf5' },
    sky: REAL_DAY_SKY,
  },
  {
    id: 'sunset',
    tags: 'dusk evening golden hour orange warm',
    summary: 'Golden-hour glow: low orange sun, pink haze, soft bloom.',
    lighting: {
      ClockTime: 17.4,
      Brightness: 3,
      Ambient: '#9a7a8a',
      OutdoorAmbient: '#b88a96',
      ColorShift_Top: '#ffb070',
      ExposureCompensation: 0.1,
    },
    atmosphere: { Color: '#f4b69a', Decay: '#e0786a', Density: 0.35, Offset: 0.25, Glare: 0.4, Haze: 1.2 },
    bloom: { Intensity: 0.45, Size: 32, Threshold: 1.3 },
    color: { Brightness: 0, Contrast: 0.1, Saturation: 0.2, TintColor: '#ffe6cc' },
    sky: REAL_SUNSET_SKY,
  },
  {
    id: 'night',
    tags: 'dark moon stars midnight evening',
    summary: 'Moonlit night: deep blue ambient, cloudy night sky, gentle bloom on lights.',
    // Roblox dims a skybox with the time of day: at a night hour the cloud sky would be pure black.
    lighting: {
      ClockTime: 12,
      Brightness: 0.5,
      Ambient: '#3a4672',
      OutdoorAmbient: '#4a5a94',
      ColorShift_Top: '#7a8cff',
      ExposureCompensation: 0,
    },
    atmosphere: { Color: '#1a2140', Decay: '#1a2a5a', Density: 0.25, Offset: 0, Glare: 0, Haze: 0.3 },
    bloom: { Intensity: 0.5, Size: 28, Threshold: 1.1 },
    color: { Brightness: -0.05, Contrast: 0.1, Saturation: 0.1, TintColor: '#c9d4ff' },
    sky: REAL_NIGHT_SKY,
  },
  {
    id: 'spooky',
    tags: 'horror halloween haunted fog creepy dark swamp',
    summary: 'Foggy green-grey haze, low light, desaturated.',
    lighting: {
      ClockTime: 20,
      Brightness: 2,
      Ambient: '#4a5e50',
      OutdoorAmbient: '#627a68',
      ColorShift_Top: '#8ccf9a',
      ExposureCompensation: 0.4,
    },
    atmosphere: { Color: '#5d7566', Decay: '#2b3a31', Density: 0.62, Offset: 0.05, Glare: 0, Haze: 2.6 },
    bloom: { Intensity: 0.3, Size: 20, Threshold: 1.4 },
    color: { Brightness: 0, Contrast: 0.15, Saturation: -0.2, TintColor: '#e2f0e4' },
  },
  {
    id: 'snow',
    tags: 'winter cold ice frozen arctic white',
    summary: 'Cold winter day: pale blue haze, soft snow light, slight blue tint. Pair with a Snow ground.',
    lighting: {
      ClockTime: 13,
      Brightness: 2,
      Ambient: '#6f7f96',
      OutdoorAmbient: '#8c9cb2',
      ColorShift_Top: '#dbe8ff',
      ExposureCompensation: 0,
    },
    atmosphere: { Color: '#d6e2f2', Decay: '#c1d0e6', Density: 0.4, Offset: 0.2, Glare: 0, Haze: 1.5 },
    bloom: { Intensity: 0.3, Size: 24, Threshold: 1.5 },
    color: { Brightness: 0, Contrast: 0.08, Saturation: 0.05, TintColor: '#eef5ff' },
  },
  {
    id: 'candy',
    tags: 'sweet pastel pink dreamy cute fantasy',
    summary: 'Pastel dreamland: pink haze, high saturation, soft glow.',
    lighting: {
      ClockTime: 15,
      Brightness: 2.6,
      Ambient: '#9a7fb0',
      OutdoorAmbient: '#b890c8',
      ColorShift_Top: '#ffd6f0',
      ExposureCompensation: 0.1,
    },
    atmosphere: { Color: '#f6c8e8', Decay: '#f4b8e0', Density: 0.3, Offset: 0.15, Glare: 0, Haze: 0.9 },
    bloom: { Intensity: 0.4, Size: 36, Threshold: 1.3 },
    color: { Brightness: 0.02, Contrast: 0.05, Saturation: 0.3, TintColor: '#fff0fa' },
  },
]
