import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import InputAdornment from '@mui/material/InputAdornment'
import Slider from '@mui/material/Slider'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { QuickExportRequest, QuickExportTarget } from '../../hooks/editorStore/exportSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { quickExport } from '../images/quickExport.ts'
import { Choice } from '../../ui/fields/Choice.tsx'
import { ExportActions } from './ExportActions.tsx'
import { ExportDialogFrame } from './ExportDialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { ExportError } from './ExportProgressBar.tsx'
import { failureText } from '../../services/app/errorText.ts'

const formats = [
  { value: 'png', label: 'PNG' },
  { value: 'jpg', label: 'JPG' },
  { value: 'webp', label: 'WEBP' },
] as const
const scales = [0.5, 1, 2, 3, 4].map((value) => ({ value, label: `${value}×` }))

interface OptionsProps {
  target: QuickExportTarget
  request: QuickExportRequest
  change: (patch: Partial<QuickExportRequest>) => void
}
function ImageOptions({ target, request, change }: OptionsProps) {
  const { format, quality, scale, transparent } = request
  const isLossless = format === 'png'
  const [width, height] = [target.width, target.height].map((side) => Math.round(side * scale))
  return (
    <>
      <Section title="Format">
        <Choice label="Format" value={format} options={formats} onChange={(next) => change({ format: next })} />
      </Section>
      <Section title={`Size — ${width} × ${height}`}>
        <Choice label="Scale" value={scale} options={scales} onChange={(next) => change({ scale: next })} />
      </Section>
      <Section title={isLossless ? 'Quality — PNG is lossless' : `Quality: ${quality}%`}>
        <Slider
          size="small"
          aria-label="Quality"
          min={10}
          max={100}
          value={quality}
          disabled={isLossless}
          onChange={(_event, next) => change({ quality: next as number })}
        />
      </Section>
      {isLossless && (
        <FormControlLabel
          label="Transparent background"
          control={
            <Checkbox size="small" checked={transparent} onChange={(_event, isOn) => change({ transparent: isOn })} />
          }
        />
      )}
    </>
  )
}

/** Saves what the canvas shows as one picture. */
export function QuickExport({ onClose }: { onClose: () => void }) {
  const [target] = useState(() => useEditorStore.getState().getQuickExportTarget())
  const [name, setName] = useState(target.baseName)
  const [request, setRequest] = useState<QuickExportRequest>({
    format: 'png',
    quality: 95,
    scale: 1,
    transparent: !target.backgroundEnabled,
  })
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const start = async () => {
    setBusy(true)
    setError(null)
    try {
      if (await quickExport(name.trim() || target.baseName, request)) onClose()
    } catch (thrown) {
      console.error('[QuickExport] Export failed:', thrown)
      setError(failureText(thrown))
    } finally {
      setBusy(false)
    }
  }
  const actions = (
    <ExportActions
      label="Export"
      busyLabel="Exporting…"
      Icon={ImageOutlined}
      isBusy={isBusy}
      spins
      canExport
      onExport={() => void start()}
      onCancel={isBusy ? null : onClose}
    />
  )
  return (
    <ExportDialogFrame
      title="Quick Export"
      Icon={ImageOutlined}
      maxWidth="xs"
      isBusy={isBusy}
      onClose={onClose}
      status={error && <ExportError>{error}</ExportError>}
      actions={actions}
    >
      <TextField
        autoFocus
        label="File name"
        value={name}
        sx={{ mt: 1 }}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && !isBusy) void start()
        }}
        slotProps={{
          inputLabel: { shrink: true },
          input: { endAdornment: <InputAdornment position="end">{`.${request.format}`}</InputAdornment> },
        }}
      />
      <ImageOptions
        target={target}
        request={request}
        change={(patch) => setRequest((before) => ({ ...before, ...patch }))}
      />
    </ExportDialogFrame>
  )
}
