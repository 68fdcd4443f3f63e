import { sameFormat } from '../../model/canvasFormats.ts'
import { slideBearingKinds } from '../../model/fileBuilders.ts'
import { formatIdOfVariantKey, withPresentationFormats } from '../../model/formatLists.ts'
import type { ProjectSettings } from '../../model/records.ts'
import type { EditorState } from '../editorStore/state.ts'

type ProjectFormats = ProjectSettings['availableFormats']
type Known = Pick<EditorState, 'availableFormats' | 'activeFileId' | 'files' | 'slides'>

/**
 * The formats of the open file, and of those that the project lists already the ones that another file uses. A file that
 * was not read yet may use any.
 */
export function projectFormats(state: Known, listed: ProjectFormats = []): ProjectFormats {
  const { activeFileId, files, slides } = state
  const others = files
    .filter(({ id, fileType }) => id !== activeFileId && slideBearingKinds.has(fileType))
    .map(({ id }) => slides.filter(({ fileId }) => fileId === id))
  const isUsed = ({ id: formatId }: { id: string }) =>
    others.some(
      (own) =>
        !own.length ||
        own.some(({ variants }) =>
          Object.keys(variants).some((key) => sameFormat(formatIdOfVariantKey(key), formatId)),
        ),
    )
  const kept = listed.filter((format) => format?.id && isUsed(format)) as unknown as EditorState['availableFormats']
  return withPresentationFormats(state.availableFormats, kept) as unknown as ProjectFormats
}
