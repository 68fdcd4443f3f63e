import MovieOutlined from '@mui/icons-material/MovieOutlined'
import WarningAmber from '@mui/icons-material/WarningAmber'
import Box from '@mui/material/Box'
import Slider from '@mui/material/Slider'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import { askWhereToSave, rememberFolderOf } from '../../services/app/saveLocation.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import type { StoreFile } from '../../model/records.ts'
import type { QuickExportPlan } from '../film/filmPlan.ts'
import { planFilm, planQuickExportFromEditor, type FilmChoices } from '../film/filmOfFile.ts'
import { runQuickExport } from '../film/runQuickExport.ts'
import { tellSaved } from '../saveTarget.ts'
import { Choice } from '../../ui/fields/Choice.tsx'
import { ExportActions } from './ExportActions.tsx'
import { ExportDialogFrame } from './ExportDialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { TimelineExportActions } from './TimelineExportActions.tsx'
import { ExportError, ExportProgressBar } from './ExportProgressBar.tsx'
import { failureText } from '../../services/app/errorText.ts'
import { useExportRun } from './useExportRun.ts'
import { resolutions, scaleFor, type Resolution } from './useFormatChoices.ts'

const folderKey = 'hesk-editor-video-export-folder'
const shownWarnings = 4
const rates = [24, 25, 30, 60].map((value) => ({ value, label: String(value) }))
const scopes = [
  { value: 'all', label: 'All slides' },
  { value: 'one', label: 'This slide' },
] as const

const Warning = ({ children }: { children: string }) => (
  <Box sx={{ display: 'flex', gap: 1, fontSize: 13 }}>
    <WarningAmber aria-hidden sx={{ fontSize: 18, color: 'warning.main' }} />
    {children}
  </Box>
)
function PlanSummary({ plan, isTimeline }: { plan: QuickExportPlan; isTimeline: boolean }) {
  const { blocks, durationSec, width, height, fps, warnings } = plan
  if (!blocks.length)
    return <Typography>{`Nothing to export — this ${isTimeline ? 'timeline' : 'file'} has no slides yet.`}</Typography>
  const count = counted(new Set(blocks.map(({ slide }) => slide)).size, isTimeline ? 'block' : 'slide')
  const more = warnings.length - shownWarnings
  return (
    <Box sx={{ display: 'grid', gap: 0.75 }}>
      <Typography role="status" sx={{ fontSize: 13, color: 'text.secondary' }}>
        {`${count} · ${durationSec.toFixed(1)}s · MP4, ${width}×${height} @ ${fps}fps`}
      </Typography>
      {warnings.slice(0, shownWarnings).map((warning) => (
        <Warning key={warning}>{warning}</Warning>
      ))}
      {more > 0 && <Warning>{`${more} more ${more === 1 ? 'slide' : 'slides'} will look different`}</Warning>}
    </Box>
  )
}

/** Follows the choices: a clip's length is known only once its file was read. */
function useFilmPlan(file: StoreFile | undefined, choices: FilmChoices, isTimeline: boolean) {
  const [plan, setPlan] = useState<QuickExportPlan | null>(null)
  const [error, setError] = useState<string | null>(null)
  const { slideId, secondsPerSlide, scale, fps } = choices
  useEffect(() => {
    if (!file) return
    let isCurrent = true
    const planning = isTimeline ? planQuickExportFromEditor() : planFilm(file, { slideId, secondsPerSlide, scale, fps })
    planning.then(
      (next) => isCurrent && setPlan(next),
      (thrown: unknown) => isCurrent && setError(failureText(thrown, 'Could not build the export plan')),
    )
    return () => void (isCurrent = false)
  }, [file, slideId, secondsPerSlide, scale, fps, isTimeline])
  return { plan, error }
}

async function askForPlace(file: StoreFile): Promise<string | null> {
  if (!hasHost()) throw new Error('Export needs the desktop app.')
  const name = `${toSafeName(file.name, 'export')}.mp4`
  return askWhereToSave({ title: 'Export', name, kind: 'MP4 Video', ending: 'mp4', folderKey })
}

/** Slides as a film, for a loop before the service or for the web. In the video editor the timeline leaves nothing to choose. */
export function ExportVideoDialog({ onClose }: { onClose: () => void }) {
  const [file] = useState(() => {
    const { files, activeFileId } = useEditorStore.getState()
    return files.find(({ id }) => id === activeFileId)
  })
  const [{ activeSlideId, canvasSize }] = useState(() => {
    const state = useEditorStore.getState()
    return { activeSlideId: state.activeSlideId, canvasSize: state.getQuickExportTarget() }
  })
  const isTimeline = useEditorStore(({ editorMode }) => editorMode === 'timeline')
  const [scope, setScope] = useState<'all' | 'one'>('all')
  const [seconds, setSeconds] = useState(5)
  const [resolution, setResolution] = useState<Resolution>('original')
  const [fps, setFps] = useState(30)
  const slideId = scope === 'one' ? activeSlideId : null
  const { plan, error: planError } = useFilmPlan(
    file,
    {
      slideId,
      secondsPerSlide: seconds,
      scale: scaleFor(resolution, canvasSize),
      fps,
    },
    isTimeline,
  )
  const { progress, error, run, cancel } = useExportRun('EditExportDialog')
  const isBusy = progress !== null
  const start = async () => {
    let isMade = false
    const isDone = await run(async (report, signal) => {
      const outputPath = await askForPlace(file!)
      if (!outputPath) return
      const onProgress = (share: number) => report({ share, message: 'Making the film...' })
      await runQuickExport({ plan: plan!, outputPath, onProgress, signal })
      rememberFolderOf(outputPath, folderKey)
      tellSaved({ finalPath: outputPath, finalFilename: lastSegment(outputPath) })
      isMade = true
    })
    if (isDone && isMade) onClose()
  }
  const failure = error ?? planError
  const canExport = Boolean(plan?.blocks.length)
  return (
    <ExportDialogFrame
      title={file ? `Export Video — ${file.name}` : 'Export Video'}
      Icon={MovieOutlined}
      isBusy={isBusy}
      onClose={onClose}
      status={progress ? <ExportProgressBar {...progress} /> : failure && <ExportError>{failure}</ExportError>}
      actions={
        isTimeline ? (
          <TimelineExportActions {...{ isBusy, canExport, onClose }} onExport={() => void start()} onCancel={cancel} />
        ) : (
          <ExportActions
            label="Export"
            busyLabel="Exporting…"
            Icon={MovieOutlined}
            isBusy={isBusy}
            canExport={canExport}
            onExport={() => void start()}
            onCancel={isBusy ? cancel : onClose}
            cancelLabel={isBusy ? 'Cancel export' : 'Cancel'}
          />
        )
      }
    >
      {!isTimeline && (
        <>
          <Choice label="Slides" value={scope} options={scopes} onChange={setScope} />
          <Section title={`Each slide: ${seconds} s`}>
            <Slider
              size="small"
              aria-label="Seconds per slide"
              min={1}
              max={60}
              value={seconds}
              onChange={(_event, next) => setSeconds(next as number)}
            />
          </Section>
          <Section title="Size">
            <Choice label="Size" value={resolution} options={resolutions} onChange={setResolution} />
          </Section>
          <Section title="Frames per second">
            <Choice label="Frames per second" value={fps} options={rates} onChange={setFps} />
          </Section>
        </>
      )}
      {plan ? (
        <PlanSummary plan={plan} isTimeline={isTimeline} />
      ) : (
        <Typography role="status">Building the export plan…</Typography>
      )}
    </ExportDialogFrame>
  )
}
