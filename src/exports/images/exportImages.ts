import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import { isText } from '../ExportFiles.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import type { ExportManager } from '../ExportManager.ts'
import type { ExportArchive } from '../exportArchive.ts'
import { makeSlideImage, type ImageChoices } from './slideImage.ts'

/** Slides that share a folder and a size. */
export interface ImageGroup {
  /** With "/" at its end; empty for the top of the archive. */
  folder: string
  slides: readonly ExportedSlide[]
  scale: number
}
export interface ImageExport {
  groups: readonly ImageGroup[]
  choices: Omit<ImageChoices, 'scale'>
  /** A second picture of each slide that has words. */
  withoutText: boolean
  manager: ExportManager | null
  signal?: AbortSignal
  onProgress?: (done: number, total: number, slideName: string) => void
}

const fallbackName = ({ slideNumber, slideName }: ExportedSlide, suffix: string, format: string) =>
  `${String(slideNumber).padStart(2, '0')}_${toSafeName(slideName, 'slide')}${suffix}.${format}`

/** Puts the pictures into the archive. One that fails is left out; answers how many did. */
export async function exportImages(archive: ExportArchive, options: ImageExport): Promise<number> {
  const { groups, choices, withoutText, manager, signal, onProgress } = options
  const total = groups.reduce((sum, { slides }) => sum + slides.length, 0)
  let [done, made, failed] = [0, 0, 0]
  const add = async (group: ImageGroup, slide: ExportedSlide, variant: 'title' | 'notext') => {
    const ownName = fallbackName(slide, variant === 'notext' ? '_notext' : '', choices.format)
    try {
      const { name, blob } = await makeSlideImage(slide, variant, { ...choices, scale: group.scale }, manager)
      await archive.add(group.folder + (name || ownName), blob)
      made++
    } catch (error) {
      console.error(`[Export] Failed to export ${ownName}:`, error)
      failed++
      lastError = error
    }
  }
  let lastError: unknown = null
  for (const group of groups) {
    for (const slide of group.slides) {
      signal?.throwIfAborted()
      onProgress?.(done++, total, slide.slideName)
      await add(group, slide, 'title')
      const layers = slide.layers.filter((layer) => !isText(layer))
      if (withoutText && layers.length < slide.layers.length) await add(group, { ...slide, layers }, 'notext')
    }
  }
  signal?.throwIfAborted()
  onProgress?.(total, total, '')
  if (!made) throw lastError ?? new Error('There are no slides to export')
  return failed
}
