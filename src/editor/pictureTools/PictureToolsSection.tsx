import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import TextField from '@mui/material/TextField'
import { useEffect, useRef, useState } from 'react'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { Disclosure, FieldRow, Hint } from '../../ui/fields/fieldLayout.tsx'
import { SelectField } from '../../ui/fields/SelectField.tsx'
import type { SectionProps } from '../properties/section.ts'
import { hasUploadConsent, runGenerativeExpand } from './hostedTools.ts'
import { removeBackgroundToMask } from './localTools.ts'
import { PictureWorkNote, usePictureWork } from './pictureWork.tsx'
import { SeparateLayersDialog } from './SeparateLayersDialog.tsx'

const formats = [
  ['slide', 'The slide’s shape'],
  ['16:9', 'Wide 16:9'],
  ['1:1', 'Square'],
  ['9:16', 'Tall 9:16'],
  ['custom', 'Custom size'],
] as const
const anchors = ['top left', 'top', 'top right', 'left', 'center', 'right', 'bottom left', 'bottom', 'bottom right']

const AnchorGrid = ({ value, onChange }: { value: number; onChange: (place: number) => void }) => (
  <Box role="group" aria-label="Anchor" sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 22px)', gap: '3px' }}>
    {anchors.map((name, place) => (
      <ButtonBase
        key={name}
        title={name}
        aria-label={`Anchor ${name}`}
        aria-pressed={place === value}
        onClick={() => onChange(place)}
        sx={{
          height: 22,
          border: 1,
          borderRadius: 0.5,
          color: 'text.disabled',
          '&[aria-pressed=true], &:focus-visible': { color: 'primary.main', bgcolor: 'action.selected' },
        }}
      >
        •
      </ButtonBase>
    ))}
  </Box>
)

function GenerativeExpandSection({ layer }: { layer: Layer }) {
  const [format, setFormat] = useState('slide')
  const [custom, setCustom] = useState({ width: 1920, height: 1080 })
  const [anchor, setAnchor] = useState(4)
  const [{ isRunning, message }, setRun] = useState<{ isRunning?: boolean; message?: string }>({})
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])
  const expand = () => {
    const slide = getActiveCanvasSize(useEditorStore.getState())
    const [width, height] = format === 'slide' ? [slide.width, slide.height] : format.split(':').map(Number)
    setRun({ isRunning: true })
    runGenerativeExpand(layer, format === 'custom' ? custom : width! / height!, {
      x: (anchor % 3) / 2,
      y: Math.floor(anchor / 3) / 2,
    }).then(
      () => setRun({}),
      (error: unknown) => {
        setRun({ message: errorText(error) })
        // It takes a minute: by then another layer or slide may be open.
        if (!isShown.current) toastService.error(`Generative Expand: ${errorText(error)}`)
      },
    )
  }
  const side = (key: 'width' | 'height', label: string) => (
    <TextField
      size="small"
      type="number"
      label={label}
      value={custom[key] || ''}
      onChange={({ target }) => setCustom({ ...custom, [key]: Math.round(Number(target.value)) })}
    />
  )
  return (
    <Disclosure title="Generative Expand">
      <SelectField label="Format" options={formats} value={format} onChange={setFormat} />
      {format === 'custom' && (
        <Box sx={{ display: 'flex', gap: 1, pt: 1 }}>
          {side('width', 'New width')}
          {side('height', 'New height')}
        </Box>
      )}
      <FieldRow label="Anchor">
        <AnchorGrid value={anchor} onChange={setAnchor} />
      </FieldRow>
      <Button fullWidth size="small" variant="outlined" disabled={isRunning} onClick={expand}>
        {isRunning ? 'Expanding…' : message ? 'Try again' : 'Expand'}
      </Button>
      {message && <Hint isWarning>{message}</Hint>}
    </Disclosure>
  )
}

export default function PictureToolsSection({ layer }: SectionProps) {
  const { note } = usePictureWork()
  const [isSeparating, setSeparating] = useState(false)
  return (
    <>
      <Button
        fullWidth
        size="small"
        variant="outlined"
        disabled={note !== null}
        onClick={() => void removeBackgroundToMask(layer)}
      >
        Remove background
      </Button>
      <PictureWorkNote />
      <Button fullWidth size="small" variant="outlined" onClick={() => void hasUploadConsent().then(setSeparating)}>
        Separate into Layers…
      </Button>
      <GenerativeExpandSection key={layer.id} layer={layer} />
      {isSeparating && <SeparateLayersDialog layer={layer} onClose={() => setSeparating(false)} />}
    </>
  )
}
