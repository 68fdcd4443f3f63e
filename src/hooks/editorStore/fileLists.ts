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
export const sameFileLists = (a: FileLists, b: FileLists): boolean =>
  a.availableFormats === b.availableFormats && a.availableLanguages === b.availableLanguages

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
