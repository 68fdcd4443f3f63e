import { exportDocumentSlidesToPro } from '../../interchange/proPresenter/index.ts'

import AddToDrive from '@mui/icons-material/AddToDrive'
import FileDownloadOutlined from '@mui/icons-material/FileDownloadOutlined'
import PictureAsPdfOutlined from '@mui/icons-material/PictureAsPdfOutlined'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { resolvePdfSaveTarget, saveExport } from '../../exports/index.ts'
import { findCommand, runCommand } from '../../ui/commands/registry.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { plainTextOf } from '../../services/document/documentScript.ts'
import { defaultPage, pageSizes } from '../../services/document/html/pageMetadata.ts'
import type { EditorDocument } from '../../model/records.ts'
import { changeDocument } from '../drive/linkedDocuments.ts'
import { beginSaveToDrive } from '../drive/saveToDrive.ts'
import { plainPdf, runWordExport, wordExports } from '../export/wordExports.ts'
import type { EditorSession } from '../session/editorSession.ts'
import { SongSession } from '../session/SongSession.ts'
import { SongProperties } from '../song/SongProperties.tsx'
import { ToolChoice } from '../toolbar/toolbarParts.tsx'
import { ExportActionButton, FieldRow, PanelSection } from './panelParts.tsx'

const get = useEditorStore.getState
const papers = [
  { value: pageSizes.letter, label: 'Letter' },
  { value: pageSizes.a4, label: 'A4' },
  { value: pageSizes.legal, label: 'Legal' },
]

function rename({ id }: EditorDocument, typed: string): void {
  const name = typed.trim()
  if (!name) return
  changeDocument(id, { name })
  get().renameFile(id, name)
}

function ProseFacts({ document }: { document: EditorDocument }) {
  const page = document.pageMetadata ?? defaultPage
  const paper = papers.find(
    ({ value }) => Math.abs(value.width - page.width) + Math.abs(value.height - page.height) < 8,
  )
  return (
    <>
      <FieldRow label="Paper">
        <ToolChoice
          label="Paper"
          value={paper?.value ?? page}
          shown={paper?.label ?? 'As imported'}
          options={papers}
          onChange={(size) => changeDocument(document.id, { pageMetadata: { ...page, ...size } })}
        />
      </FieldRow>
      <FieldRow label="Words">
        <Typography sx={{ px: 0.75 }}>{plainTextOf(document.content).match(/\S+/g)?.length ?? 0}</Typography>
      </FieldRow>
    </>
  )
}

async function exportToProPresenter(session: EditorSession): Promise<void> {
  session.flush()
  const made = await exportDocumentSlidesToPro()
  if (made) await saveExport(await resolvePdfSaveTarget(null, made.filename), made.blob)
}

function Exports({ session }: { session: EditorSession }) {
  const hasFile = useEditorStore(({ files }) => files.some(({ id }) => id === session.documentId))
  const hasSlides = useEditorStore(({ slides, activeFileId }) => slides.some(({ fileId }) => fileId === activeFileId))
  const inDialog = (commandId: string) => () => (session.flush(), runCommand(commandId))
  return (
    <PanelSection title="Export">
      <ExportActionButton
        icon={<PictureAsPdfOutlined />}
        label={session.surface === 'song' ? 'Chord chart PDF' : 'PDF'}
        run={hasFile ? inDialog('export-pdf') : () => runWordExport(plainPdf, session)}
      />
      {wordExports
        .filter(({ surface = session.surface }) => surface === session.surface)
        .map((one) => (
          <ExportActionButton
            key={one.label}
            icon={<FileDownloadOutlined />}
            label={one.label}
            run={() => runWordExport(one, session)}
          />
        ))}
      {findCommand('export-propresenter') && (
        <ExportActionButton
          icon={<FileDownloadOutlined />}
          label="ProPresenter"
          disabled={!hasSlides}
          run={() => exportToProPresenter(session)}
        />
      )}
      {session.surface === 'prose' && (
        <ExportActionButton
          icon={<AddToDrive />}
          label="Save to Google Drive"
          loadingLabel="Saving..."
          run={beginSaveToDrive}
        />
      )}
    </PanelSection>
  )
}

export function DocumentPropertiesPanel({ session }: { session: EditorSession }) {
  const document = useEditorStore((state) => findDocument(state, session.documentId))
  if (!document) return null
  return (
    <Box sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
      <PanelSection title="Document">
        <FieldRow label="Name">
          <CommitTextField
            label="Name"
            showsLabel={false}
            value={document.name}
            onChange={(name) => rename(document, name)}
          />
        </FieldRow>
        {session.surface === 'prose' && <ProseFacts document={document} />}
      </PanelSection>
      {session instanceof SongSession && <SongProperties session={session} />}
      <Exports session={session} />
    </Box>
  )
}
