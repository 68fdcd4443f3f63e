import { useState } from 'react'
import type { FontRole } from '../../services/brands/brandKit.ts'
import type { BrandKitDraft, DraftMedia } from '../../services/brands/brandKitDraft.ts'

/** What the wizard hands to each of its steps. */
export interface StepProps {
  draft: BrandKitDraft
  /** What takes a while changes the draft as it is by then. */
  onChange: (next: BrandKitDraft | ((latest: BrandKitDraft) => BrandKitDraft)) => void
  /** Nothing when it fails. */
  importMedia: (file: File) => Promise<DraftMedia | undefined>
  /** Addresses of pictures by their hash. */
  thumbs: Readonly<Record<string, string>>
  explicitFontRoles: ReadonlySet<FontRole>
  onMarkExplicit: (role: FontRole) => void
}

export const withoutKey = <Held extends object>(held: Held | undefined, key: keyof Held): Held =>
  Object.fromEntries(Object.entries(held ?? {}).filter(([name]) => name !== key)) as Held

/** Whether the work is under way, and how to start it. A failure only ends it. */
export function useBusy(): [isBusy: boolean, run: (work: () => Promise<unknown>) => Promise<void>] {
  const [isBusy, setBusy] = useState(false)
  const run = async (work: () => Promise<unknown>) => {
    setBusy(true)
    await work().catch((error: unknown) => console.warn('[brandKit]', error))
    setBusy(false)
  }
  return [isBusy, run]
}

/** One after the other; those that fail are left out. */
export async function importAll(files: readonly File[], importMedia: StepProps['importMedia']): Promise<DraftMedia[]> {
  const imported: (DraftMedia | undefined)[] = []
  for (const file of files) imported.push(await importMedia(file))
  return imported.filter((media) => media !== undefined)
}
export const withNewMedia = (known: readonly DraftMedia[], added: readonly DraftMedia[]): DraftMedia[] =>
  [...known, ...added].filter((one, at, all) => all.findIndex(({ swatchId }) => swatchId === one.swatchId) === at)

export const cssFamily = (family: string | undefined): string =>
  family ? `${JSON.stringify(family)}, sans-serif` : 'sans-serif'
