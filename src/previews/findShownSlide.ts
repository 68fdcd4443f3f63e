import type { SlideRef } from '../renderer/ports.ts'
import { previewPorts, type SlideSource } from './previewPorts.ts'

/** As the editor holds it, else as the showing slide's own file has it. */
export function findShownSlide(
  ref: SlideRef,
  { projectPath, file }: Pick<SlideSource, 'projectPath' | 'file'>,
): SlideSource | null {
  const open = previewPorts.findSlide(ref.fileId, ref.slideId)
  const slide = file?.slides.find(({ id }) => id === ref.slideId)
  if (open || !file || !slide) return open
  const isOn = file.presentationSettings?.['backgroundEnabled']
  return {
    projectPath,
    file,
    slide: slide as unknown as SlideSource['slide'],
    ...(file.themeId && { fileThemeId: file.themeId }),
    ...(typeof isOn === 'boolean' && { presentationBackgroundEnabled: isOn }),
  }
}
