import { confirmService } from '../../app/confirmService.ts'
import { digestBytes } from '../contentDigest.ts'
import { slideBearingKinds } from '../../../model/fileBuilders.ts'
import type { HeskFile } from '../../../model/records.ts'
import { parseVariantKey } from '../../../model/variantKeys.ts'
import { parseRecord } from '../storage/readRecord.ts'
import type { ProjectService } from './ProjectService.ts'
import { UnreadableFileError } from './swatchesFile.ts'

/** A file of a content pack as the shipped record keeps it. */
export interface PackFileSummary {
  filename: string
  slideCount: number
  formatIds: string[]
  /** Changes with the slides' content. */
  signature: string
}
export interface ShippedRecord {
  slug: string
  submittedAt: string
  files: PackFileSummary[]
  [field: string]: unknown
}
export interface ShippedPackStatus {
  status: 'unshipped' | 'match' | 'ahead' | 'behind'
  shipped: ShippedRecord | null
  shippedSlideCount: number
  shippedFormatIds: string[]
  currentSlideCount: number
  currentFormatIds: string[]
}

/** The draft's slide files as they are on disk. `stampShipped` stores them as `files`. */
export async function summarizePackFiles(service: ProjectService): Promise<PackFileSummary[]> {
  const project = service.getScopedBackend()
  const entries = (await service.loadProject())?.files ?? []
  return Promise.all(
    entries
      .filter((entry) => slideBearingKinds.has(entry.type))
      .map(async ({ filename }) => {
        const file = parseRecord<HeskFile>(await project.readFile(`files/${filename}`))
        if (!file) throw new UnreadableFileError(filename)
        const slides = file.slides ?? []
        const formats = slides.flatMap((slide) => Object.keys(slide.variants ?? {})).map(parseVariantKey)
        return {
          filename,
          slideCount: slides.length,
          formatIds: [...new Set(formats.flatMap((key) => key?.formatId || []))].sort(),
          signature: await digestBytes(new TextEncoder().encode(JSON.stringify(slides))),
        }
      }),
  )
}

const totalOf = (files: readonly Partial<PackFileSummary>[]) => ({
  slideCount: files.reduce((total, file) => total + (file.slideCount ?? 0), 0),
  formatIds: [...new Set(files.flatMap((file) => file.formatIds ?? []))].sort(),
  signature: files
    .map((file) => `${file.filename}:${file.signature}`)
    .sort()
    .join('\n'),
})

export async function getShippedPackStatus(service: ProjectService): Promise<ShippedPackStatus> {
  const shipped = ((await service.getSettings())?.shipped ?? null) as ShippedRecord | null
  const now = totalOf(await summarizePackFiles(service))
  const then = totalOf(Array.isArray(shipped?.files) ? shipped.files : [])
  const isSame = JSON.stringify(now) === JSON.stringify(then)
  const isBehind = now.slideCount < then.slideCount || then.formatIds.some((id) => !now.formatIds.includes(id))
  return {
    status: !shipped ? 'unshipped' : isSame ? 'match' : isBehind ? 'behind' : 'ahead',
    shipped,
    shippedSlideCount: then.slideCount,
    shippedFormatIds: then.formatIds,
    currentSlideCount: now.slideCount,
    currentFormatIds: now.formatIds,
  }
}

const slidesText = (count: number) => `${count} ${count === 1 ? 'slide' : 'slides'}`
export function describeDrift(status: ShippedPackStatus): string {
  const { shippedSlideCount, currentSlideCount, shippedFormatIds, currentFormatIds } = status
  const missing = shippedFormatIds.filter((id) => !currentFormatIds.includes(id))
  if (missing.length) return `The shipped pack has formats that this draft lacks: ${missing.join(', ')}.`
  if (shippedSlideCount === currentSlideCount) return 'Slides have changed since the pack shipped.'
  return `The shipped pack has ${slidesText(shippedSlideCount)}, this draft has ${slidesText(currentSlideCount)}.`
}

/** True when the caller may go on. */
export async function confirmShippedPackDrift(
  service: ProjectService,
  purpose: 'submit' | (string & {}),
): Promise<boolean> {
  const status = await getShippedPackStatus(service)
  if (status.status === 'unshipped' || status.status === 'match') return true
  const effect =
    purpose === 'submit'
      ? 'Submitting now will replace the shipped pack with this draft.'
      : 'This export reflects the draft, not what shipped.'
  return confirmService.confirm({
    title: 'This draft differs from what shipped',
    body: `${describeDrift(status)}\n\n${effect} Continue anyway?`,
    confirmLabel: 'Continue anyway',
    cancelLabel: 'Cancel',
    confirmColor: 'warning',
  })
}
