import { loadFileSlides } from '../../model/slideConversion.ts'
import { useEffect, useMemo, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { materializePresentationAssets } from '../../hooks/deck/deckMedia.ts'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { findVariantKey } from '../../model/variantPlaces.ts'
import { projectReaderAt } from '../components/siteComponentsProject.ts'
import { readSiteFiles } from '../publish/siteTemplates.ts'
import type { SlideAddress } from '../sitePage.ts'

async function readStoredSlides(projectPath: string): Promise<StoreSlide[]> {
  const files = await readSiteFiles(projectPath, projectReaderAt(projectPath))
  const shown = files.map(
    async ({ id: fileId, file }) =>
      loadFileSlides(await materializePresentationAssets(file, projectPath), fileId).slides,
  )
  return (await Promise.all(shown)).flat()
}

/** The slides of the project's other designs: as the editor holds them, and those that it hasn't opened from the disk. */
export function useProjectDesigns(pageFileId: string): StoreSlide[] {
  const projectPath = useEditorStore((state) => state.currentProjectPath)
  const loaded = useEditorStore((state) => state.slides)
  const [stored, setStored] = useState<StoreSlide[]>([])
  useEffect(() => {
    if (projectPath)
      readStoredSlides(projectPath).then(setStored, (error: unknown) =>
        console.warn('[sitePage] designs unread:', error),
      )
  }, [projectPath])
  return useMemo(() => {
    const others = stored.filter(({ fileId }) => !loaded.some((slide) => slide.fileId === fileId))
    return [...loaded, ...others].filter(({ fileId }) => fileId !== pageFileId)
  }, [loaded, stored, pageFileId])
}

export function variantOfDesign(slide: StoreSlide, formatId = slide.primaryFormatId) {
  const key = findVariantKey(slide, getVariantKey(slide.primaryLanguage, formatId, 'main'))
  return key ? slide.variants[key] : Object.values(slide.variants)[0]
}

export type Reference =
  | { state: 'resolved'; slide: StoreSlide }
  | { state: 'unloaded'; name: string }
  | { state: 'missing' }

export function resolveReference(
  { fileId, slideId }: SlideAddress,
  slides: readonly StoreSlide[],
  files: readonly StoreFile[],
): Reference {
  const ofFile = slides.filter((slide) => (slide.fileId ?? '') === fileId)
  const slide = ofFile.find(({ id }) => id === slideId)
  if (slide) return { state: 'resolved', slide }
  const file = ofFile.length ? undefined : files.find(({ id }) => id === fileId)
  return file ? { state: 'unloaded', name: file.name } : { state: 'missing' }
}
