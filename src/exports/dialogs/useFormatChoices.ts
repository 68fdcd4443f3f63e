import { useState } from 'react'
import type { Size } from '../../layers/mask.ts'
import { sameFormat } from '../../model/canvasFormats.ts'
import type { OfferedFormat } from '../offeredFormats.ts'

export type Resolution = 'original' | '720p' | '1080p' | '4k'
export const resolutions: readonly { value: Resolution; label: string }[] = [
  { value: 'original', label: 'Original' },
  { value: '720p', label: '720p' },
  { value: '1080p', label: '1080p' },
  { value: '4k', label: '4K' },
]
const shorterSides = { '720p': 720, '1080p': 1080, '4k': 2160 }
/** The names count the shorter side, so that an upright picture is as sharp as one on its side. */
export const scaleFor = (resolution: Resolution, { width, height }: Size): number =>
  resolution === 'original' ? 1 : shorterSides[resolution] / Math.min(width, height)

export const toggled = <T>(list: readonly T[], item: T): T[] =>
  list.includes(item) ? list.filter((one) => one !== item) : [...list, item]

/** Which formats and snapshots leave, and how large. Begins with the format that is being edited. */
export function useFormatChoices(formats: readonly OfferedFormat[], activeFormatId: string) {
  const [selectedIds, setSelectedIds] = useState<readonly string[]>(() => {
    const first = formats.find(({ id }) => sameFormat(id, activeFormatId)) ?? formats[0]
    return first ? [first.id] : []
  })
  const [openIds, setOpenIds] = useState<readonly string[]>([])
  const [resolutionOf, setResolutions] = useState<Record<string, Resolution>>({})
  const [variantIds, setVariantIds] = useState<Record<string, string[]>>(() =>
    Object.fromEntries(formats.map(({ id, variants }) => [id, variants.slice(0, 1).map((variant) => variant.id)])),
  )
  return {
    selected: formats.filter(({ id }) => selectedIds.includes(id)),
    isSelected: (id: string) => selectedIds.includes(id),
    isOpen: (id: string) => openIds.includes(id),
    resolutionOf: (id: string): Resolution => resolutionOf[id] ?? 'original',
    variantIdsOf: (id: string) => variantIds[id] ?? [],
    toggleFormat: (id: string) => setSelectedIds(toggled(selectedIds, id)),
    toggleOpen: (id: string) => setOpenIds(toggled(openIds, id)),
    setResolution: (id: string, value: Resolution) => setResolutions({ ...resolutionOf, [id]: value }),
    toggleVariant(id: string, variantId: string) {
      if (selectedIds.includes(id)) setVariantIds({ ...variantIds, [id]: toggled(variantIds[id] ?? [], variantId) })
    },
  }
}
export type FormatChoices = ReturnType<typeof useFormatChoices>
