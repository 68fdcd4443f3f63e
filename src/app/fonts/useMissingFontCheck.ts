import { useEffect } from 'react'
import { writeSlidesOfFiles } from '../../hooks/editorStore/swatchFills.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { replaceFontFamilyInLayers } from '../../services/fonts/fontReplacement.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { mapSlideLayers, getVariantLayers } from '../../model/variantLayers.ts'
import { findMissingFonts, promptMissingFonts } from '../../projects/missingFonts.ts'

const { getState, setState } = useEditorStore
const slidesOf = (state: EditorState, fileId: string) => state.slides.filter((slide) => slide.fileId === fileId)
const allLayers = (slides: readonly StoreSlide[]) =>
  slides.flatMap((slide) => Object.keys(slide.variants).flatMap((key) => getVariantLayers(slide, key as VariantKey)))

/** On every slide of the file, as one step that can be undone. */
function replaceFontInFile(fileId: string, from: string, to: string): void {
  if (getState().activeFileId === fileId) getState().saveCurrentLayersToVariant()
  const replaceIn = (layer: Layer) => replaceFontFamilyInLayers([layer], from, to)[0]!
  const slides = slidesOf(getState(), fileId)
  const next = slides.map((slide) => mapSlideLayers(slide, replaceIn)).filter((slide, index) => slide !== slides[index])
  if (next.length) writeSlidesOfFiles(setState, getState, 'Replace font', next)
}

/** Looks at the fonts of each file that is opened for editing. */
export function useMissingFontCheck(): void {
  const fileId = useEditorStore(({ activeFileId: id, editorMode, slides }) =>
    id && editorMode !== 'control' && slides.some((slide) => slide.fileId === id) ? id : null,
  )
  useEffect(() => {
    if (!fileId) return
    const slides = slidesOf(getState(), fileId)
    void promptMissingFonts({
      key: [fileId, ...slides.map(({ id }) => id)].join(),
      census: () => findMissingFonts(allLayers(slidesOf(getState(), fileId))),
      applyReplace: (from, to) => replaceFontInFile(fileId, from, to),
    }).catch((error: unknown) => console.warn('[missingFonts] The fonts could not be checked:', error))
  }, [fileId])
}
