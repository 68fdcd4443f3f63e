import Box from '@mui/material/Box'
import FileDownloadOutlined from '@mui/icons-material/FileDownloadOutlined'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { shownFileId } from '../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreFile } from '../../model/records.ts'
import { slidesForExport } from '../exportedSlides.ts'
import { exportFileAsImages, exportFileAsPdf, exportFileAsPptx, exportFileAsPsd } from '../exportFile.ts'
import { offeredFormats } from '../offeredFormats.ts'
import type { Editability } from '../powerPoint/writeDeck.ts'
import { saveExport } from '../saveTarget.ts'
import { Choice } from '../../ui/fields/Choice.tsx'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { ExportActions } from './ExportActions.tsx'
import { ExportDialogFrame } from './ExportDialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { ExportError, ExportProgressBar } from './ExportProgressBar.tsx'
import { FormatRows } from './FormatRows.tsx'
import { ImageOptionsPanel, usualImageOptions } from './ImageOptionsPanel.tsx'
import { LanguageChoice, useLanguageChoice } from './LanguageChoice.tsx'
import { PowerPointOptionsPanel, PsdOptionsPanel } from './OfficeOptionsPanels.tsx'
import { PdfOptionsPanel, usePdfOptions } from './PdfOptionsPanel.tsx'
import { SaveToLocationRow } from './SaveToLocationRow.tsx'
import { useExportRun } from './useExportRun.ts'
import { scaleFor, useFormatChoices } from './useFormatChoices.ts'
import { useSaveTarget } from './useSaveTarget.ts'

const kinds = [
  { value: 'images', label: 'Images' },
  { value: 'pdf', label: 'PDF' },
  { value: 'pptx', label: 'PowerPoint' },
  { value: 'psd', label: 'PSD' },
] as const
type Kind = (typeof kinds)[number]['value']

function useExportChoices(file: StoreFile, startKind: Kind) {
  const [kind, setKind] = useState(startKind)
  const [formats] = useState(() => offeredFormats(useEditorStore.getState(), file.id))
  const choices = useFormatChoices(formats, useEditorStore.getState().activeFormatId)
  const languages = useLanguageChoice()
  const [images, setImages] = useState(usualImageOptions)
  const pdf = usePdfOptions(file, formats.length > 0)
  const [editability, setEditability] = useState<Editability>('editable-text')
  const [includeEffects, setIncludeEffects] = useState(true)
  const chosen = choices.selected.map((format) => ({
    format,
    snapshotIds: format.variants.map(({ id }) => id).filter((id) => choices.variantIdsOf(format.id).includes(id)),
    scale: scaleFor(choices.resolutionOf(format.id), format),
  }))
  const setCount = languages.codes.length * chosen.reduce((sum, { snapshotIds }) => sum + snapshotIds.length, 0)
  const isOfSlides = kind !== 'pdf' || pdf.panel === 'slides'
  const isArchive = kind === 'images' || kind === 'psd' || (isOfSlides ? setCount > 1 : pdf.hasSeveralVersions)
  const ending = isArchive ? '.zip' : `.${kind}`
  const canExport = isOfSlides ? setCount > 0 : pdf.canExport
  const options = { images, setImages, pdf, editability, setEditability, includeEffects, setIncludeEffects }
  return { kind, setKind, formats, choices, languages, ...options, chosen, isOfSlides, ending, canExport }
}

/** Everything that can be made of the slides of a file, or of its words. */
function FileExport({ file, startKind, onClose }: { file: StoreFile; startKind: Kind; onClose: () => void }) {
  const all = useExportChoices(file, startKind)
  const { kind, formats, choices, languages, images, pdf, chosen, isOfSlides } = all
  const { target, setTarget } = useSaveTarget(file.name || 'Slides', all.ending, kind === 'pdf')
  const { progress, error, run, cancel } = useExportRun('ExportModal')
  const isBusy = progress !== null
  const start = () =>
    run(async (report, signal) => {
      const job = { file, formats: chosen, languages: languages.codes, target: target!, report, signal }
      if (kind === 'images') await exportFileAsImages(job, images)
      else if (kind === 'pptx') await exportFileAsPptx(job, all.editability)
      else if (kind === 'psd') await exportFileAsPsd(job, all)
      else if (isOfSlides) await exportFileAsPdf(job, pdf.slides)
      else await saveExport(target!, await pdf.writeWords())
    }).then((isDone) => isDone && onClose())
  const actions = (
    <ExportActions
      label="Export"
      busyLabel="Exporting…"
      Icon={FileDownloadOutlined}
      isBusy={isBusy}
      canExport={target !== null && all.canExport}
      onExport={() => void start()}
      onCancel={isBusy ? cancel : onClose}
    />
  )
  const status = progress ? <ExportProgressBar {...progress} /> : error && <ExportError>{error}</ExportError>
  const formatRows = isOfSlides && formats.length > 0 && (
    <Section title="Formats to export">
      <FormatRows formats={formats} choices={choices} hasResolution={kind === 'images'} />
    </Section>
  )
  return (
    <ExportDialogFrame
      title={`Export — ${file.name}`}
      Icon={FileDownloadOutlined}
      isBusy={isBusy}
      onClose={onClose}
      status={status}
      actions={actions}
    >
      {formats.length > 0 && <Choice label="Export as" value={kind} options={kinds} onChange={all.setKind} />}
      {formatRows}
      {isOfSlides && <LanguageChoice {...languages} />}
      {kind === 'images' && <ImageOptionsPanel options={images} onChange={all.setImages} />}
      {kind === 'pdf' && <PdfOptionsPanel pdf={pdf} />}
      {kind === 'pptx' && <PowerPointOptionsPanel value={all.editability} onChange={all.setEditability} />}
      {kind === 'psd' && <PsdOptionsPanel value={all.includeEffects} onChange={all.setIncludeEffects} />}
      {/* Its room is kept: the dialog would jump under the pointer when the folder is known. */}
      <Box sx={{ minHeight: 44 }}>{target && <SaveToLocationRow target={target} onChange={setTarget} />}</Box>
    </ExportDialogFrame>
  )
}

export function ExportModal({ onClose }: { onClose: () => void }) {
  const startKind = useEditorStore((state) => state.exportModalDefaultFormat)
  // The PDF of an open document is that of its words, though its slides are the active file.
  const fileId = useEditorStore((state) => (startKind === 'pdf' ? shownFileId(state) : state.activeFileId))
  const file = useEditorStore(({ files }) => files.find(({ id }) => id === fileId))
  const canExport = useEditorStore((state) => Boolean(file) && slidesForExport(state, file!.id).length > 0)
  if (file && (canExport || file.fileType === 'document'))
    return <FileExport file={file} startKind={startKind === 'pdf' || !canExport ? 'pdf' : 'images'} onClose={onClose} />
  return (
    <ExportDialogFrame
      title="Export"
      Icon={FileDownloadOutlined}
      maxWidth="xs"
      isBusy={false}
      onClose={onClose}
      actions={<QuietButton onClick={onClose}>Close</QuietButton>}
    >
      <Typography>Open a presentation or design with slides to export it.</Typography>
    </ExportDialogFrame>
  )
}
