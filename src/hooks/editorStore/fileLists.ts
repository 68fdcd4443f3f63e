import { sameFormat } from '../../model/canvasFormats.ts'
import type { VariantPlace } from '../../model/variantPlaces.ts'
import { writeDocumentMetaToDoc } from '../collabDocument/slideSync.ts'
import type { EditorGet, EditorState } from './state.ts'

/** What the open file is made for. Undoing a change of slides brings these lists back with them. */
export type FileLists = Pick<EditorState, 'availableFormats' | 'availableLanguages'>

export const fileListsOf = ({ availableFormats, availableLanguages }: EditorState): FileLists => ({
  availableFormats,
  availableLanguages,
})
/** The present form of the lists that are named. */
export const pickLists = (state: FileLists, named: Partial<FileLists>): Partial<FileLists> => ({
  ...(named.availableFormats && { availableFormats: state.availableFormats }),
  ...(named.availableLanguages && { availableLanguages: state.availableLanguages }),
})
/** Of the lists before, those that are others now. The rest may change since without a step. */
export const changedFileLists = (before: FileLists, now: FileLists): Partial<FileLists> => ({
  ...(before.availableFormats !== now.availableFormats && { availableFormats: before.availableFormats }),
  ...(before.availableLanguages !== now.availableLanguages && { availableLanguages: before.availableLanguages }),
})

export function mirrorFileLists(get: EditorGet): void {
  const { activeFileId, availableFormats, availableLanguages } = get()
  if (!activeFileId) return
  writeDocumentMetaToDoc(activeFileId, {
    availableFormats,
    formats: availableFormats.map((format) => format.id),
    languages: availableLanguages.map((language) => language.code),
  })
}

/** Where the editor stands, or the nearest place in a format and language that are still listed. */
export function listedPlace(state: FileLists, place: VariantPlace): VariantPlace {
  const { availableFormats: formats, availableLanguages: languages } = state
  const hasFormat = !formats.length || formats.some((format) => sameFormat(format.id, place.formatId))
  const hasLanguage = !languages.length || languages.some((language) => language.code === place.languageCode)
  return {
    ...place,
    ...(!hasFormat && { formatId: formats[0]!.id, snapshotId: 'main' }),
    ...(!hasLanguage && { languageCode: languages[0]!.code, snapshotId: 'main' }),
  }
}

/** The same place in a language that its slide has: in another one an empty slide would be made and shown. */
export function heldPlace({ slides }: Pick<EditorState, 'slides'>, place: VariantPlace): VariantPlace {
  const slide = slides.find(({ id }) => id === place.slideId)
  const languages = Object.values(slide?.variants ?? {}).map(({ languageCode }) => languageCode)
  if (!slide || !languages.length || languages.includes(place.languageCode)) return place
  const { primaryLanguage } = slide
  return {
    ...place,
    languageCode: languages.includes(primaryLanguage) ? primaryLanguage : languages[0]!,
    snapshotId: 'main',
  }
}
