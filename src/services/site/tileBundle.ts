import { isRecord } from '../projectFolder/model/equality.ts'
import { siteBase, type SiteManifest } from './siteManifest.ts'

/** A tile in one format. The box is in shares of the format's size. */
export interface TileFormatEntry {
  x: number
  y: number
  w: number
  h: number
  present: boolean
  visible: boolean
  z: number
  blendMode: string | null
  /** From the bundle's folder, or a whole address. */
  src?: string
}
/** A design cut into pictures, each with its box in every format. */
export interface TileBundle {
  version: 1
  formats: { id: string; w: number; h: number }[]
  tiles: { id: string; name: string; perFormat: Record<string, TileFormatEntry | undefined> }[]
}
export interface LoadedTileBundle extends TileBundle {
  address: string
}

const isBundle = (body: unknown): body is TileBundle =>
  isRecord(body) &&
  Array.isArray(body['formats']) &&
  body['formats'].length > 0 &&
  Array.isArray(body['tiles']) &&
  body['tiles'].every((tile) => isRecord(tile) && isRecord(tile['perFormat']))

/** Null when the published site has none for the pack. */
export async function loadPackTileBundle(manifest: SiteManifest, slug: string): Promise<LoadedTileBundle | null> {
  const key = manifest.packs[slug]?.layers
  if (!key) return null
  try {
    const address = new URL(key, `${(manifest.base || siteBase()).replace(/\/$/, '')}/`).href
    const body: unknown = await (await fetch(address)).json()
    return isBundle(body) ? { ...body, address } : null
  } catch {
    return null
  }
}

const percent = (share: number) => `${share * 100}%`
/** A tile that a format lacks keeps its box, so that it fades from a sensible place. */
export const tileCssProperties = ({ x, y, w, h, present, visible, z, blendMode }: TileFormatEntry) => ({
  left: percent(x),
  top: percent(y),
  width: percent(w),
  height: percent(h),
  opacity: present && visible ? 1 : 0,
  zIndex: z,
  mixBlendMode: blendMode ?? 'normal',
})
