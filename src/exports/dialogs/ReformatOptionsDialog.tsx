import ArrowForward from '@mui/icons-material/ArrowForward'
import AspectRatio from '@mui/icons-material/AspectRatio'
import AutoAwesomeMosaic from '@mui/icons-material/AutoAwesomeMosaic'
import Crop from '@mui/icons-material/Crop'
import RotateRight from '@mui/icons-material/RotateRight'
import WrapText from '@mui/icons-material/WrapText'
import ZoomOutMap from '@mui/icons-material/ZoomOutMap'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { CanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'
import {
  reformatOptionsFor,
  usualReformatChoices,
  type ReformatAnalysis,
  type ReformatChoices,
  type ReformatOptions,
  type ReformatType,
} from '../reformatOptions.ts'
import { ExportDialogFrame, Section } from './ExportDialogFrame.tsx'
import { FormatPreviewBox } from './FormatPreviewBox.tsx'

type Option = readonly [value: string, label: string]
const strategies = {
  scale: { label: 'Scale', Icon: ZoomOutMap },
  rotate: { label: 'Rotate', Icon: RotateRight },
  crop: { label: 'Crop', Icon: Crop },
  template: { label: 'Template', Icon: AutoAwesomeMosaic },
  reflow: { label: 'Reflow', Icon: WrapText },
}
const directions: Option[] = [
  ['cw', 'Clockwise (90°)'],
  ['ccw', 'Counter-clockwise (-90°)'],
]
const textModes: Option[] = [
  ['scale-to-fit', 'Scale to fit (adjust font size)'],
  ['reflow', 'Reflow (keep font, wrap text)'],
  ['preserve-size', 'Preserve size (no changes)'],
]
const gravities: Option[] = [
  ['center', 'Center'],
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['left', 'Left'],
  ['right', 'Right'],
]

interface StrategyProps {
  available: ReformatAnalysis['available']
  chosen: ReformatType
  choose: (type: ReformatType) => void
}
const Strategies = ({ available, chosen, choose }: StrategyProps) => (
  <ToggleButtonGroup
    exclusive
    fullWidth
    value={chosen}
    aria-label="Reformat Strategy"
    onChange={(_event, next: ReformatType | null) => next && choose(next)}
  >
    {available.map(({ type, recommended }) => {
      const { label, Icon } = strategies[type]
      return (
        <ToggleButton key={type} value={type} sx={{ flexDirection: 'column', textTransform: 'none', fontSize: 13 }}>
          <Icon aria-hidden sx={{ mb: 0.5 }} />
          {label}
          <Box component="span" sx={{ fontSize: 11, color: 'success.main', minHeight: 16 }}>
            {recommended && 'Recommended'}
          </Box>
        </ToggleButton>
      )
    })}
  </ToggleButtonGroup>
)

interface OptionsProps {
  type: ReformatType
  choices: ReformatChoices
  change: (patch: Partial<ReformatChoices>) => void
  percent: number
  templates: readonly { id: string; name: string }[]
}
function Options({ type, choices, change, percent, templates }: OptionsProps) {
  const select = (name: keyof ReformatChoices, label: string, options: readonly Option[]) => (
    <TextField select label={label} value={choices[name]} onChange={({ target }) => change({ [name]: target.value })}>
      {options.map(([value, text]) => (
        <MenuItem key={value} value={value}>
          {text}
        </MenuItem>
      ))}
    </TextField>
  )
  if (type === 'rotate')
    return (
      <Box sx={{ display: 'grid', gap: 2, pt: 1 }}>
        {select('direction', 'Rotation Direction', directions)}
        {select('textMode', 'Text Handling', textModes)}
      </Box>
    )
  if (type === 'crop') return select('gravity', 'Content Position', gravities)
  if (type === 'template')
    return select(
      'templateId',
      'Template',
      templates.map(({ id, name }) => [id, name]),
    )
  if (type === 'reflow') return null
  return (
    <Typography>
      All content will be scaled uniformly by <strong>{`${percent}%`}</strong>. The design will look identical at the
      new size.
    </Typography>
  )
}

type Format = Pick<CanvasFormat, 'label' | 'width' | 'height'>
interface Props {
  open: boolean
  onClose: () => void
  onApply: (options: ReformatOptions) => void
  source: Format
  target: Format
  /** Of these two sizes. */
  analysis: ReformatAnalysis
  templates?: readonly { id: string; name: string }[]
}
/** Asks how slides are to be laid out again for a format of another shape. */
export function ReformatOptionsDialog(props: Props) {
  const { open, onClose, onApply, source, target, analysis, templates = [] } = props
  const [type, setType] = useState(analysis.recommended)
  const [choices, setChoices] = useState(usualReformatChoices)
  if (!open) return null
  const { isOrientationChange, sourceOrientation, targetOrientation } = analysis.analysis
  const reason = analysis.available.find((one) => one.type === type)?.reason
  const apply = () => {
    onApply(reformatOptionsFor(type, choices, source, target))
    onClose()
  }
  const actions = (
    <>
      <Button color="inherit" onClick={onClose}>
        Cancel
      </Button>
      <Button variant="outlined" onClick={apply}>
        Apply
      </Button>
    </>
  )
  return (
    <ExportDialogFrame title="Reformat Options" Icon={AspectRatio} isBusy={false} onClose={onClose} actions={actions}>
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'center', gap: 4 }}>
        <FormatPreviewBox format={source} label="From" />
        <ArrowForward aria-hidden sx={{ color: 'text.secondary' }} />
        <FormatPreviewBox format={target} label="To" />
      </Box>
      {isOrientationChange && (
        <Alert severity="info">
          <strong>Orientation change detected.</strong>
          {` The canvas will change from ${sourceOrientation} to ${targetOrientation}.`}
        </Alert>
      )}
      <Divider />
      <Section title="Reformat Strategy">
        <Strategies available={analysis.available} chosen={type} choose={setType} />
        {reason && <Typography sx={{ fontStyle: 'italic', color: 'text.secondary' }}>{reason}</Typography>}
      </Section>
      {type !== 'reflow' && (
        <>
          <Divider />
          <Section title="Options">
            <Options
              type={type}
              choices={choices}
              change={(patch) => setChoices({ ...choices, ...patch })}
              percent={Math.round((100 * target.width) / source.width)}
              templates={templates}
            />
          </Section>
        </>
      )}
    </ExportDialogFrame>
  )
}
