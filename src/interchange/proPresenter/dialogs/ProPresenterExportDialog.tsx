import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Button from '@mui/material/Button'
import { useState } from 'react'
import {
  Choice,
  ExportDialogFrame,
  ExportError,
  ExportProgressBar,
  saveExport,
  SaveToLocationRow,
  Section,
  useExportRun,
  useSaveTarget,
} from '../../../exports/dialogs/index.ts'
import { createDesignPainter } from '../../../exports/proPresenter/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import type { ExportMode } from '../../../services/proPresenter/design/analyzeLayer.ts'
import {
  exportDesignsToProPresenter,
  type ExportFormat,
  type ProPresenterExport,
} from '../../../services/proPresenter/design/designExporter.ts'
import { writeToProPresenterLibrary } from '../../../services/proPresenter/writing/writeToLibrary.ts'
import { convertOpenDesigns, openDesignSources } from '../designSources.ts'
import { ExplainedChoice, modeOptions, reportSlides, type Option } from './choices.tsx'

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
  { value: 'all', label: 'All slides' },
  { value: 'current', label: 'This slide' },
] as const
interface Choices {
  mode: ExportMode
  format: ExportFormat
  slides: 'all' | 'current'
}

function build(name: string, { mode, format, slides }: Choices, onProgress: (done: number, total: number) => void) {
  const { activeFileId, activeSlideId } = getState()
  const sources = openDesignSources(activeFileId).filter(({ id }) => slides === 'all' || id === activeSlideId)
  const painter = createDesignPainter()
  return exportDesignsToProPresenter(convertOpenDesigns(sources, mode), { name, format, painter, onProgress })
}

async function saveExportToLibrary(make: () => Promise<ProPresenterExport>): Promise<void> {
  const folder = await getState().resolvePPLibraryPath()
  if (!folder) throw new Error('Could not determine a ProPresenter library location.')
  const { blob, filename } = await make()
  toastService.success((await writeToProPresenterLibrary(blob, filename, folder)).message)
}

export function ProPresenterExportDialog() {
  const name = useEditorStore(
    (state) => state.files.find(({ id }) => id === state.activeFileId)?.name || 'presentation',
  )
  const [choices, setChoices] = useState<Choices>({ mode: 'editable-text', format: 'probundle', slides: 'all' })
  const choose = (change: Partial<Choices>) => setChoices({ ...choices, ...change })
  const { target, setTarget } = useSaveTarget(name, `.${choices.format}`, false)
  const { progress, error, run, cancel } = useExportRun('ProPresenterExportService')
  const close = () => getState().closeProPresenterExportModal()
  const start = (save: typeof saveExportToLibrary) => async () => {
    if (await run((report, signal) => save(() => build(name, choices, reportSlides(report, signal))))) close()
  }
  const saveAsFile: typeof saveExportToLibrary = async (make) => saveExport(target!, (await make()).blob)
  const actions = (
    <>
      <Button color="inherit" onClick={progress ? cancel : close}>
        Cancel
      </Button>
      <Button variant="outlined" disabled={progress !== null} onClick={start(saveExportToLibrary)}>
        Save to Library
      </Button>
      <Button variant="contained" disabled={progress !== null || !target} onClick={start(saveAsFile)}>
        Export
      </Button>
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
          options={slideOptions}
          onChange={(slides) => choose({ slides })}
        />
      </Section>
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
      {target && <SaveToLocationRow target={target} onChange={setTarget} />}
    </ExportDialogFrame>
  )
}
