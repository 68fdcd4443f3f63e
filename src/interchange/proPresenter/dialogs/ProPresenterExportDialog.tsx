import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { Choice } from '../../../ui/fields/Choice.tsx'
import {
  ExportDialogFrame,
  ExportError,
  ExportProgressBar,
  saveExport,
  SaveToLocationRow,
  useExportRun,
  useSaveTarget,
} from '../../../exports/dialogs/index.ts'
import { Section } from '../../../ui/dialogs/Section.tsx'
import { createDesignPainter } from '../../../exports/proPresenter/index.ts'
import { slidesOfActiveFile } from '../../../hooks/editorStore/slideWrites.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import type { ExportMode } from '../../../services/proPresenter/design/analyzeLayer.ts'
import { type ExportFormat } from '../../../services/proPresenter/design/designExporter.ts'
import {
  ProPresenterExportService,
  type ReportExport,
} from '../../../services/proPresenter/design/ProPresenterExportService.ts'
import { writeToProPresenterLibrary } from '../../../services/proPresenter/writing/writeToLibrary.ts'
import { convertOpenDesigns, openDesignSources } from '../designSources.ts'
import { MainButton, QuietButton } from '../../../ui/dialogs/buttons.tsx'
import { exportDocumentSlidesToPro } from '../documentProFile.ts'
import { isSongOpen } from '../songProFile.ts'
import { ExplainedChoice, modeOptions, type Option } from './choices.tsx'

const { getState } = useEditorStore

const formatOptions: readonly Option<ExportFormat>[] = [
  {
    value: 'probundle',
    label: 'Bundle (.probundle)',
    hint: 'One file with all its pictures, to be imported on any computer.',
  },
  {
    value: 'pro',
    label: 'Presentation (.pro)',
    hint: "For this computer: its pictures go into ProPresenter's media folder.",
  },
]
const slideOptions = [
  { value: 'song', label: 'As a song' },
  { value: 'all', label: 'All slides' },
  { value: 'current', label: 'This slide' },
  { value: 'chosen', label: 'Choose…' },
] as const
interface Choices {
  mode: ExportMode
  format: ExportFormat
  slides: (typeof slideOptions)[number]['value']
  chosenIds: readonly string[]
  hasAllSnapshots: boolean
}

function prepareLibraryExport(outputName: string, { mode, format, slides, chosenIds, hasAllSnapshots }: Choices) {
  const { activeFileId, activeSlideId, currentProjectId: projectId } = getState()
  const designs = convertOpenDesigns(openDesignSources(activeFileId, hasAllSnapshots), mode)
  const slideIds = slides === 'current' ? [activeSlideId!] : slides === 'chosen' ? chosenIds : undefined
  return { designs, options: { outputName, projectId, format, slideIds, painter: createDesignPainter() } }
}

async function build(name: string, choices: Choices, onProgress: ReportExport) {
  const song = choices.slides === 'song' && (await exportDocumentSlidesToPro())
  if (song) return song
  const { designs, options } = prepareLibraryExport(name, choices)
  const [made] = await ProPresenterExportService.export(designs, options, onProgress)
  return made!
}

function SlideChecklist({ chosenIds, onChange }: { chosenIds: readonly string[]; onChange: (ids: string[]) => void }) {
  const [slides] = useState(() => slidesOfActiveFile(getState()))
  return (
    <Box sx={{ display: 'grid', maxHeight: 150, mt: 1, pl: 1.5, overflowY: 'auto' }}>
      {slides.map(({ id, name }, at) => (
        <FormControlLabel
          key={id}
          label={`${at + 1} · ${name}`}
          control={<Checkbox size="small" sx={{ py: 0.25 }} />}
          checked={chosenIds.includes(id)}
          onChange={(_event, isOn) => onChange(isOn ? [...chosenIds, id] : chosenIds.filter((one) => one !== id))}
        />
      ))}
    </Box>
  )
}

async function saveExportToLibrary(make: () => Promise<{ blob: Blob; filename: string }>): Promise<void> {
  const folder = await getState().resolvePPLibraryPath()
  if (!folder) throw new Error('Could not determine a ProPresenter library location.')
  const { blob, filename } = await make()
  toastService.success((await writeToProPresenterLibrary(blob, filename, folder)).message)
}

export function ProPresenterExportDialog() {
  const name = useEditorStore(
    (state) => state.files.find(({ id }) => id === state.activeFileId)?.name || 'presentation',
  )
  const [isSong] = useState(() => isSongOpen(getState()))
  const [hasSnapshots] = useState(() =>
    slidesOfActiveFile(getState()).some(({ variants }) =>
      Object.values(variants).some(({ snapshotId }) => snapshotId !== 'main'),
    ),
  )
  const [choices, setChoices] = useState<Choices>({
    mode: 'editable-text',
    format: 'probundle',
    slides: isSong ? 'song' : 'all',
    chosenIds: [],
    hasAllSnapshots: false,
  })
  const isAsSong = choices.slides === 'song'
  const choose = (change: Partial<Choices>) => setChoices({ ...choices, ...change })
  const { target, setTarget } = useSaveTarget(name, `.${isAsSong ? 'pro' : choices.format}`, false)
  const { progress, error, run, cancel } = useExportRun('ProPresenterExportService')
  const close = () => getState().closeProPresenterExportModal()
  const start = (save: typeof saveExportToLibrary) => async () => {
    const isDone = await run((report, signal) => {
      const onProgress: ReportExport = (message, percent) => {
        signal.throwIfAborted()
        report({ share: percent / 100, message })
      }
      return save(() => build(name, choices, onProgress))
    })
    if (isDone) close()
  }
  const saveAsFile: typeof saveExportToLibrary = async (make) => saveExport(target!, (await make()).blob)
  const actions = (
    <>
      <QuietButton onClick={progress ? cancel : close}>Cancel</QuietButton>
      <QuietButton disabled={progress !== null} onClick={start(saveExportToLibrary)}>
        Save to Library
      </QuietButton>
      <MainButton disabled={progress !== null || !target} onClick={start(saveAsFile)}>
        Export
      </MainButton>
    </>
  )
  const status = progress ? (
    <ExportProgressBar {...progress} />
  ) : (
    error && <ExportError>{`Failed: ${error}`}</ExportError>
  )
  return (
    <ExportDialogFrame
      title="Export to ProPresenter"
      Icon={SlideshowOutlined}
      isBusy={progress !== null}
      onClose={close}
      status={status}
      actions={actions}
    >
      <Section title="Slides">
        <Choice
          label="Slides"
          value={choices.slides}
          options={slideOptions.slice(isSong ? 0 : 1)}
          onChange={(slides) => choose({ slides })}
        />
        {choices.slides === 'chosen' && (
          <SlideChecklist chosenIds={choices.chosenIds} onChange={(chosenIds) => choose({ chosenIds })} />
        )}
        {isAsSong && (
          <Typography color="textSecondary" sx={{ mt: 1 }}>
            With its groups, arrangement, chords, key and CCLI number.
          </Typography>
        )}
        {hasSnapshots && !isAsSong && (
          <FormControlLabel
            label="Every snapshot as a slide of its own"
            control={<Checkbox size="small" />}
            checked={choices.hasAllSnapshots}
            onChange={(_event, hasAllSnapshots) => choose({ hasAllSnapshots })}
          />
        )}
      </Section>
      {!isAsSong && (
        <>
          <ExplainedChoice
            title="Editable in ProPresenter"
            value={choices.mode}
            options={modeOptions}
            onChange={(mode) => choose({ mode })}
          />
          <ExplainedChoice
            title="Format"
            value={choices.format}
            options={formatOptions}
            onChange={(format) => choose({ format })}
          />
        </>
      )}
      {target && <SaveToLocationRow target={target} onChange={setTarget} />}
    </ExportDialogFrame>
  )
}
