import Inventory2Outlined from '@mui/icons-material/Inventory2Outlined'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import Divider from '@mui/material/Divider'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { FormatShape } from '../../ui/formats/FormatShape.tsx'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreFile } from '../../model/records.ts'
import { saveArchive } from '../exportArchive.ts'
import { slidesForExport } from '../exportedSlides.ts'
import { managerFor } from '../exportFile.ts'
import { buildImagePackZip, packFileName } from '../images/imagePack.ts'
import { offeredFormats, type OfferedFormat } from '../offeredFormats.ts'
import type { SaveTarget } from '../saveTarget.ts'
import { ExportActions } from './ExportActions.tsx'
import { ExportDialogFrame } from './ExportDialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { Tick } from './ExportOptionsPanel.tsx'
import { ExportError, ExportProgressBar } from './ExportProgressBar.tsx'
import { SaveToLocationRow } from './SaveToLocationRow.tsx'
import { useExportRun, type ReportProgress } from './useExportRun.ts'
import { toggled } from './useFormatChoices.ts'
import { useSaveTarget } from './useSaveTarget.ts'

const { getState } = useEditorStore

interface Pack {
  file: StoreFile
  formats: readonly OfferedFormat[]
  packName: string
  includeNoText: boolean
  target: SaveTarget
}
async function exportPack({ file, target, ...pack }: Pack, report: ReportProgress, signal: AbortSignal) {
  getState().saveCurrentLayersToVariant()
  const manager = await managerFor(file)
  if (!manager) throw new Error('No project open.')
  const slides = slidesForExport(getState(), file.id).map(({ slide, slideNumber }) => ({
    id: slide.id,
    name: slide.name || `Slide ${slideNumber}`,
    slideNumber,
  }))
  const { activeLanguageCode: languageCode } = getState()
  const getVariantLayers: EditorState['getVariantLayersForExport'] = (...place) =>
    getState().getVariantLayersForExport(...place)
  await saveArchive({ ...target, signal }, async (archive) => {
    const onProgress = (done: number, total: number, message: string) => {
      signal.throwIfAborted()
      report({ share: total ? done / total : null, message })
    }
    const services = { getVariantLayers, exportImage: manager.exportImage.bind(manager), archive }
    await buildImagePackZip({ ...pack, slides, languageCode, onProgress }, services)
    report({ share: 1, message: 'Creating ZIP file...' })
  })
}

function Structure({ packName }: { packName: string }) {
  const folder = (packName || 'export-package').toLowerCase().replace(/[^a-z0-9]+/g, '-')
  const rows = ['├── {Label}_{Width}x{Height}/', '│   ├── slide-name.jpg', '│   └── slide-name_notext.jpg']
  return (
    <Section title="Package Structure">
      <Box
        component="pre"
        sx={{ m: 0, p: 1.5, borderRadius: 1, bgcolor: 'background.default', fontSize: 12, overflow: 'auto' }}
      >
        {[`${folder}/`, ...rows, '└── manifest.json'].join('\n')}
      </Box>
    </Section>
  )
}

interface FormatsProps {
  formats: readonly OfferedFormat[]
  selectedIds: readonly string[]
  toggle: (id: string) => void
}
const Formats = ({ formats, selectedIds, toggle }: FormatsProps) => (
  <Section title="Formats to Export">
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
      {formats.map((format) => (
        <Chip
          key={format.id}
          icon={
            <Box component="span">
              <FormatShape format={format} size={16} />
            </Box>
          }
          label={format.label}
          color={selectedIds.includes(format.id) ? 'primary' : 'default'}
          aria-pressed={selectedIds.includes(format.id)}
          onClick={() => toggle(format.id)}
        />
      ))}
      {!formats.length && (
        <Typography sx={{ color: 'error.main' }}>This file has no declared formats to export.</Typography>
      )}
    </Box>
  </Section>
)

/** One archive with a picture of every slide in every chosen format, for whoever builds on them. */
export function MultiFormatExportModal({ onClose }: { onClose: () => void }) {
  const [file] = useState(() => getState().files.find(({ id }) => id === getState().activeFileId))
  const [formats] = useState(() => (file ? offeredFormats(getState(), file.id) : []))
  const [selectedIds, setSelectedIds] = useState(() => formats.map(({ id }) => id))
  const [packName, setPackName] = useState(file?.name || 'Untitled Pack')
  const [includeNoText, setIncludeNoText] = useState(true)
  const { target, setTarget } = useSaveTarget(packFileName(packName), '.zip', false)
  const { progress, error, run, cancel } = useExportRun('MultiFormatExportModal')
  const isBusy = progress !== null
  const canExport = Boolean(file && selectedIds.length && target && folderState.getState().exportManager)
  const start = async () => {
    const chosen = selectedIds.flatMap((id) => formats.find((format) => format.id === id) ?? [])
    const pack = { file: file!, formats: chosen, packName, includeNoText, target: target! }
    if (await run((report, signal) => exportPack(pack, report, signal))) onClose()
  }
  const actions = (
    <ExportActions
      label="Export Package"
      busyLabel="Exporting..."
      Icon={Inventory2Outlined}
      isBusy={isBusy}
      canExport={canExport}
      onExport={() => void start()}
      onCancel={isBusy ? cancel : onClose}
    />
  )
  const status = progress ? <ExportProgressBar {...progress} /> : error && <ExportError>{error}</ExportError>
  return (
    <ExportDialogFrame
      title="Export Package"
      Icon={Inventory2Outlined}
      isBusy={isBusy}
      onClose={onClose}
      status={status}
      actions={actions}
    >
      <TextField
        autoFocus
        label="Pack Name"
        value={packName}
        sx={{ mt: 1 }}
        onChange={(event) => setPackName(event.target.value)}
      />
      <Formats formats={formats} selectedIds={selectedIds} toggle={(id) => setSelectedIds(toggled(selectedIds, id))} />
      <Divider />
      <Section title="Export Options">
        <Tick label="Include no-text versions" checked={includeNoText} onChange={setIncludeNoText} />
      </Section>
      <Structure packName={packName} />
      {target && <SaveToLocationRow target={target} onChange={setTarget} />}
    </ExportDialogFrame>
  )
}
