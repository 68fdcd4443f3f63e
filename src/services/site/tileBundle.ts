/** In shares of the format's size. */
export interface TileBox {
  x: number
  y: number
  w: number
  h: number
}
/** A tile in one format. Its box is that of its picture. */
export interface TileFormatEntry extends TileBox {
  opacity: number
  present: boolean
  visible: boolean
  z: number
  blendMode: string | null
  /** From the bundle's folder, or a whole address. */
  src?: string
  fittedFontSize?: number
  /** The layer's own box: live words need more room than the picture of the designer's words takes. */
  textBox?: TileBox
}
export interface TileText {
  content: string
  textTransform?: string
  fontFamily: string
  fontStack: string
  fontWeight: number
  fontStyle: string
  lineHeight: number
  letterSpacing: number
  align: string
  verticalAlign?: string
  color: string
  shadow?: string
  stroke: string | null
  strokeColor?: string
  /** A page can set it as text, and it still looks as designed. */
  domFaithful: boolean
}
export interface BundleTile {
  id: string
  layerIds: string[]
  kind: string
  name: string
  role?: string
  perFormat: Record<string, TileFormatEntry | undefined>
  text?: TileText
}
export interface TileFormat {
  id: string
  w: number
  h: number
  background?: string
}
/** A design cut into pictures, each with its box in every format. */
export interface TileBundle {
  version: 1
  designId: string
  formats: TileFormat[]
  tiles: BundleTile[]
}
/** By tile id. */
export interface TileOverrides {
  textById?: Record<string, string>
  srcById?: Record<string, string>
  srcsetById?: Record<string, string>
}

export function isTileBundle(body: unknown): body is TileBundle {
  const { formats, tiles } = (body ?? {}) as Partial<TileBundle>
  return Array.isArray(formats) && formats.length > 0 && Array.isArray(tiles) && tiles.every((tile) => tile?.perFormat)
}

/** A design of one format has nothing to switch between. */
export const switchableFormats = ({ formats }: TileBundle): string[] =>
  formats.length > 1 ? formats.map(({ id }) => id) : []

export const isWholeAddress = (src: string): boolean => /^([a-z][a-z\d+.-]*:|\/)/i.test(src)

export const listTileSources = ({ tiles }: TileBundle): string[] =>
  tiles.flatMap(({ perFormat }) => Object.values(perFormat).flatMap((entry) => entry?.src || []))

/** The bundle with its pictures named from anywhere; `address` is that of its own file. */
export function placeTileBundle(bundle: TileBundle, address: string): TileBundle {
  const placed = (entry: TileFormatEntry | undefined) =>
    entry?.src && URL.canParse(entry.src, address) ? { ...entry, src: new URL(entry.src, address).href } : entry
  const tiles = bundle.tiles.map((tile) => ({
    ...tile,
    perFormat: Object.fromEntries(Object.entries(tile.perFormat).map(([id, entry]) => [id, placed(entry)])),
  }))
  return { ...bundle, tiles }
}

/** Null when it can't be had. */
export async function fetchTileBundle(address: string): Promise<TileBundle | null> {
  const response = await fetch(address).catch(() => null)
  const body: unknown = response?.ok && (await response.json().catch(() => null))
  return isTileBundle(body) ? body : null
}
