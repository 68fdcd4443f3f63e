import type { Swatch } from '../../fills/swatchRef.ts'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { mergeChange } from '../../model/mergeChange.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import type { FileLists } from './fileLists.ts'

/** Fields of a file that name its slides or describe them: undo must not leave them speaking of other slides. */
export const playFieldNames = ['timeline', 'arrangements', 'song', 'themeId'] as const
export type PlayFields = Pick<StoreFile, (typeof playFieldNames)[number]>

/** A change of whole slides of one file, as the file history keeps it. Slide records are shared, never copied. */
export interface FileMutationEntry {
  id: string
  fileId: string
  label: string
  at: number
  touched: string[]
  slidesBefore: StoreSlide[]
  slidesAfter: StoreSlide[]
  orderBefore: string[]
  renumberedBefore: Record<string, number>
  commitsAfter: number
  editsAtBegin: number
  editsAtCommit: number
  /** Only those that the change touched. */
  playBefore?: PlayFields
  listsBefore?: Partial<FileLists>
  /** Those whose value it changed, as they are on the side that the slides are not on. */
  otherSwatches?: Swatch[]
  bytes: number
  orderAfter?: string[]
  renumberedAfter?: Record<string, number>
  playAfter?: PlayFields
  listsAfter?: Partial<FileLists>
  afterBytes?: number
}

const leafBytes = (value: unknown): number => {
  if (typeof value === 'string') return value.length * 2
  if (typeof value === 'number' || typeof value === 'bigint') return 8
  return typeof value === 'boolean' ? 4 : 0
}
/** Rough, and without recursion: imported slides can be nested deeply. */
export function estimateBytes(value: unknown): number {
  const seen = new Set<object>()
  const open: unknown[] = [value]
  let bytes = 0
  while (open.length) {
    const next = open.pop()
    if (typeof next !== 'object' || next === null) bytes += leafBytes(next)
    else if (!seen.has(next)) {
      seen.add(next)
      if (next instanceof ArrayBuffer || ArrayBuffer.isView(next)) bytes += next.byteLength
      else
        for (const [key, item] of Object.entries(next)) {
          bytes += key.length * 2 + 8
          open.push(item)
        }
    }
  }
  return bytes
}

/** Neither a time nor a picture of what is there makes a step. */
const noRuntime = { createdAt: 0, updatedAt: 0, thumbnail: undefined, thumbnailDirty: undefined }
const contentOf = (slide: StoreSlide) => ({
  ...slide,
  ...noRuntime,
  order: 0,
  variants: Object.fromEntries(Object.entries(slide.variants).map(([key, one]) => [key, { ...one, ...noRuntime }])),
})
const isSameButForOrder = (a: StoreSlide, b: StoreSlide) => jsonValuesEqual(contentOf(a), contentOf(b))

/**
 * The slides of one side, as they are to be put back: a name, notes or others' edits that came since are no part of the
 * mutation and stay.
 */
export function sideToRestore(
  present: readonly StoreSlide[],
  from: readonly StoreSlide[],
  to: readonly StoreSlide[],
): StoreSlide[] {
  return to.map((slide) => {
    const [now, known] = [present, from].map((slides) => slides.find((one) => one.id === slide.id))
    if (!now || !known || now === known) return slide
    const next = mergeChange(now, known, slide) as StoreSlide
    const variants = Object.entries(next.variants).map(([key, variant]) => {
      const isOld = variant.thumbnail && variant.layers !== now.variants[key]?.layers
      return [key, isOld ? { ...variant, thumbnailDirty: true } : variant] as const
    })
    const layers = next.variants[getPrimaryKey(next)]?.layers ?? next.layers
    return { ...next, layers, variants: Object.fromEntries(variants) }
  })
}

export function compareSlides(
  before: readonly StoreSlide[],
  now: readonly StoreSlide[],
): { touched: string[]; renumberedBefore: Record<string, number>; isSame: boolean } {
  const nowById = new Map(now.map((slide) => [slide.id, slide]))
  const beforeIds = new Set(before.map((slide) => slide.id))
  const touched = now.filter((slide) => !beforeIds.has(slide.id)).map((slide) => slide.id)
  const renumberedBefore: Record<string, number> = {}
  for (const slide of before) {
    const present = nowById.get(slide.id)
    if (present === slide) continue
    if (!present || !isSameButForOrder(slide, present)) touched.push(slide.id)
    if (present && present.order !== slide.order) renumberedBefore[slide.id] = slide.order
  }
  const isMoved = before.length !== now.length || before.some((slide, index) => slide.id !== now[index]!.id)
  return { touched, renumberedBefore, isSame: !touched.length && !isMoved && !Object.keys(renumberedBefore).length }
}

/** Puts one side of a mutation back. Slides of other files, and those it didn't touch, stay as they are now. */
export function rebuildSlides(
  slides: readonly StoreSlide[],
  fileId: string,
  side: {
    copies: readonly StoreSlide[]
    touched: readonly string[]
    order: readonly string[]
    orders: Record<string, number>
  },
): StoreSlide[] {
  const copies = new Map(side.copies.map((slide) => [slide.id, slide]))
  const present = new Map(slides.filter((slide) => slide.fileId === fileId).map((slide) => [slide.id, slide]))
  const placed = new Map<string, StoreSlide>()
  const place = (slide: StoreSlide | undefined) => {
    if (!slide || placed.has(slide.id)) return
    const order = side.orders[slide.id] ?? slide.order
    placed.set(slide.id, order === slide.order ? slide : { ...slide, order })
  }
  const isTouched = new Set(side.touched)
  for (const id of side.order) place(copies.get(id) ?? (isTouched.has(id) ? undefined : present.get(id)))
  side.copies.forEach(place)
  for (const slide of present.values()) if (!isTouched.has(slide.id)) place(slide)
  const first = slides.findIndex((slide) => slide.fileId === fileId)
  const others = slides.filter((slide) => slide.fileId !== fileId)
  // No slide of the file stands before its first one, so its place among the others is the same.
  return others.toSpliced(first < 0 ? others.length : first, 0, ...placed.values())
}
