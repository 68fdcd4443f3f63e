import { useEffect, useState } from 'react'
import { generatePackExports, listFeaturedOptions, type PackSlides, type UsedFont } from '../../exports/packs/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import type { FormatDefinition } from '../../services/packs/downloadsManifest.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { collectSlideFonts } from './buildSubmissionPackage.ts'
import { saveAndReadOpenFile } from './runSubmission.ts'

export interface FeaturedChoice {
  format: FormatDefinition
  options: { path: string; label: string; url: string }[]
}
export interface PreparedPack {
  /** What is being done now; null when it has ended. */
  working: { text: string; percent?: number } | null
  /** Why it can't be submitted. */
  problem: string | null
  fonts: UsedFont[]
  choices: FeaturedChoice[]
}

async function listChoices(service: ProjectService, pack: PackSlides, signal: AbortSignal): Promise<FeaturedChoice[]> {
  const lists = await Promise.all(
    pack.formats.map(({ format }) => listFeaturedOptions(service.getScopedBackend(), pack, format)),
  )
  signal.throwIfAborted()
  const addressOf = (picture: Blob) => {
    const url = URL.createObjectURL(picture)
    signal.addEventListener('abort', () => URL.revokeObjectURL(url))
    return url
  }
  return pack.formats.map(({ format }, index) => ({
    format,
    options: lists[index]!.map(({ picture, ...option }) => ({ ...option, url: addressOf(picture) })),
  }))
}

async function prepare(service: ProjectService, signal: AbortSignal, show: (part: Partial<PreparedPack>) => void) {
  const pack = await saveAndReadOpenFile(service)
  show({ fonts: collectSlideFonts(pack), choices: pack.formats.map(({ format }) => ({ format, options: [] })) })
  await service.cleanupStaleFolders()
  const onProgress = (done: number, total: number) =>
    show({ working: { text: `Drawing slide ${Math.min(done + 1, total)}/${total}`, percent: (done / total) * 100 } })
  const missing = await generatePackExports(pack, { signal, onProgress })
  const problem = missing.length ? `Exports not ready for submission. Missing: ${missing.join(', ')}` : null
  show({ choices: await listChoices(service, pack, signal), problem, working: null })
}

/** Draws the open file's exports while the form is filled in. */
export function usePreparedPack(service: ProjectService): PreparedPack {
  const [prepared, setPrepared] = useState<PreparedPack>({
    working: { text: 'Checking exports…' },
    problem: null,
    fonts: [],
    choices: [],
  })
  useEffect(() => {
    const closing = new AbortController()
    const show = (part: Partial<PreparedPack>) =>
      closing.signal.aborted || setPrepared((former) => ({ ...former, ...part }))
    prepare(service, closing.signal, show).catch((error: unknown) => {
      if (!closing.signal.aborted) console.error('[SubmitModal] Failed to generate exports:', error)
      show({ working: null, problem: errorText(error) })
    })
    return () => closing.abort()
  }, [service])
  return prepared
}
