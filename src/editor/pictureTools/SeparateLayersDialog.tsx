import LinearProgress from '@mui/material/LinearProgress'
import Slider from '@mui/material/Slider'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import {
  SEPARATE_LAYERS_DEFAULT_LAYERS,
  SEPARATE_LAYERS_MAX_LAYERS,
  SEPARATE_LAYERS_MIN_LAYERS,
} from '../../../bridge/separateLayers.ts'
import type { Layer } from '../../layers/layer.ts'
import { formatLength } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { separateIntoLayers, separateLayersErrorMessage } from './hostedTools.ts'

const phases: Record<string, string> = {
  uploading: 'Uploading the picture…',
  queued: 'Waiting for its turn…',
  processing: 'Separating…',
  downloading: 'Downloading the layers…',
}

export function SeparateLayersDialog({ layer, onClose }: { layer: Layer; onClose: () => void }) {
  const [numLayers, setCount] = useState(SEPARATE_LAYERS_DEFAULT_LAYERS)
  const [run, setRun] = useState<{ ends: AbortController; phase: string; elapsedMs: number } | null>(null)
  const [error, setError] = useState('')
  const start = async () => {
    const ends = new AbortController()
    const onProgress = (phase: string, elapsedMs: number) => setRun({ ends, phase, elapsedMs })
    onProgress('uploading', 0)
    try {
      toastService.success(
        `Separated into ${await separateIntoLayers(layer, { numLayers, signal: ends.signal, onProgress })} layers`,
      )
      onClose()
    } catch (thrown) {
      setRun(null)
      if (!ends.signal.aborted) setError(separateLayersErrorMessage(thrown))
    }
  }
  const cancel = () => {
    run?.ends.abort()
    onClose()
  }
  return (
    <DialogFrame
      title="Separate into Layers"
      isBusy={run !== null}
      onClose={onClose}
      contentSx={{ display: 'grid', gap: 1.5 }}
      actions={
        <>
          <QuietButton onClick={cancel}>Cancel</QuietButton>
          {!run && <MainButton onClick={() => void start()}>Separate</MainButton>}
        </>
      }
    >
      {run ? (
        <>
          <Typography role="status">{phases[run.phase]}</Typography>
          <LinearProgress aria-label="Separating" />
          <Typography color="textSecondary">{`${formatLength(run.elapsedMs / 1000)} elapsed`}</Typography>
        </>
      ) : (
        <>
          <Typography>{`Splits “${layer.name}” into several stacked layers using AI. The original stays, hidden, inside the new group.`}</Typography>
          <Typography variant="subtitle2">{`Layers to create — ${numLayers}`}</Typography>
          <Slider
            marks
            min={SEPARATE_LAYERS_MIN_LAYERS}
            max={SEPARATE_LAYERS_MAX_LAYERS}
            aria-label="Layers to create"
            value={numLayers}
            onChange={(_event, count) => setCount(count as number)}
          />
          <Typography variant="body2" color="textSecondary">
            More layers means finer pieces you can move and edit separately. 4 is a good default for most photos — not
            sure? Leave it here.
          </Typography>
          {error && (
            <Typography role="alert" color="error">
              {error}
            </Typography>
          )}
        </>
      )}
    </DialogFrame>
  )
}
