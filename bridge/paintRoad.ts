/**
 * What a captured page and the window layer say to each other, on a socket of their own. The pictures themselves lie
 * in a file that both can reach; where the host can't find it, each follows its notice on the socket.
 */

/** The page finds this under `paintRoadName` of its global object. */
export interface PaintRoad {
  address: string
  /** Of one band. */
  width: number
  height: number
  /** So many pictures below each other, each painted by itself. */
  bands: number
  fps: number
  /** Else what is clear arrives black. */
  transparent: boolean
}
export const paintRoadName = 'heskPaintRoad'

export type PageNotice =
  /** Null: the page has no file to offer. */
  { kind: 'ring'; word: string | null } | { kind: 'paint'; band: number; place: number; paintedAt: number }
export type HostNotice =
  | { kind: 'ring'; isFound: boolean }
  | { kind: 'free'; band: number; place: number }
  | { kind: 'rate'; fps: number }
  | { kind: 'force' }

export const ring = {
  /** Begins every word, by which files that were left behind are known. */
  mark: 'hesk-paints-',
  headBytes: 4096,
  /** For each band. */
  places: 3,
}
export const ringOffset = ({ width, height }: PaintRoad, band: number, place: number): number =>
  ring.headBytes + (band * ring.places + place) * width * height * 4
