import { createDesignPainter } from '../../exports/proPresenter/index.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import { exportDesignsToProPresenter } from '../../services/proPresenter/design/designExporter.ts'
import { convertOpenDesigns, openDesignSources } from './designSources.ts'
import { buildSongProFile, isSongOpen } from './songProFile.ts'

const closingSlide = { id: 'closing', name: 'Blank', layers: [] }

/** The open song with its groups and chords, else the slides of the open document and a blank one. Null without slides. */
export async function exportDocumentSlidesToPro(): Promise<{ blob: Blob; filename: string } | null> {
  const state = useEditorStore.getState()
  const song = isSongOpen(state) && (await buildSongProFile())
  if (song) return { blob: new Blob([song.bytes as Uint8Array<ArrayBuffer>]), filename: song.filename }
  const sources = openDesignSources(state.activeFileId)
  if (!sources[0]) return null
  const designs = convertOpenDesigns(
    [...sources, { ...closingSlide, dimensions: sources[0].dimensions }],
    'editable-text',
  )
  const name = toSafeName(findDocument(state, state.activeDocumentId)?.name ?? '', 'Untitled')
  return exportDesignsToProPresenter(designs, { name, format: 'pro', painter: createDesignPainter() })
}
