import AspectRatio from '@mui/icons-material/AspectRatio'
import AutoAwesomeMosaic from '@mui/icons-material/AutoAwesomeMosaic'
import Crop from '@mui/icons-material/Crop'
import ScreenRotation from '@mui/icons-material/ScreenRotation'
import ViewQuilt from '@mui/icons-material/ViewQuilt'
import ArrowForward from '@mui/icons-material/ArrowForward'
import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { useState, type ComponentType } from 'react'
import {
  analyzeFormatChange,
  listReflowChoices,
  type Gravity,
  type ReflowChoice,
  type ReflowOptions,
  type TurnedTextMode,
} from '../../../layers/reflow/reflowChoices.ts'
import { reflowTemplates } from '../../../layers/reflow/reflowTemplates.ts'
import type { CanvasFormat } from '../../../model/canvasFormats.ts'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../../ui/dialogs/buttons.tsx'
import { FormatPreviewBox } from './FormatPreviewBox.tsx'

type Strategy = ReflowOptions['type']
type ShownFormat = Pick<CanvasFormat, 'label' | 'width' | 'height'>

const looks: Record<Strategy, [label: string, Icon: ComponentType]> = {
  reflow: ['Reflow', AutoAwesomeMosaic],
  scale: ['Scale', AspectRatio],
  rotate: ['Rotate', ScreenRotation],
  crop: ['Crop', Crop],
  template: ['Template', ViewQuilt],
}
const directions = { cw: 'Clockwise (90°)', ccw: 'Counter-clockwise (-90°)' }
const textModes: Record<TurnedTextMode, string> = {
  'scale-to-fit': 'Scale to fit (adjust font size)',
  reflow: 'Reflow (keep font, wrap text)',
  'preserve-size': 'Preserve size (no changes)',
}
const gravities: Record<Gravity, string> = {
  center: 'Center',
  top: 'Top',
  bottom: 'Bottom',
  left: 'Left',
  right: 'Right',
  'top-left': 'Top left',
  'top-right': 'Top right',
  'bottom-left': 'Bottom left',
  'bottom-right': 'Bottom right',
}
const templateNames = Object.fromEntries(reflowTemplates.map(({ id, name }) => [id, name]))

interface ChoiceFieldProps<Value extends string> {
  label: string
  value: Value
  choices: Record<Value, string>
  choose: (value: Value) => void
}
const ChoiceField = <Value extends string>({ label, value, choices, choose }: ChoiceFieldProps<Value>) => (
  <TextField select fullWidth label={label} value={value} onChange={({ target }) => choose(target.value as Value)}>
    {Object.entries<string>(choices).map(([key, text]) => (
      <MenuItem key={key} value={key}>
        {text}
      </MenuItem>
    ))}
  </TextField>
)

const Strategies = ({
  offered,
  chosen,
  choose,
}: {
  offered: ReflowChoice[]
  chosen: Strategy
  choose: (strategy: Strategy) => void
}) => (
  <ToggleButtonGroup
    exclusive
    fullWidth
    value={chosen}
    aria-label="Reformat Strategy"
    onChange={(_event, next: Strategy | null) => next && choose(next)}
  >
    {offered.map(({ type, recommended }) => {
      const [label, Icon] = looks[type]
      return (
        <ToggleButton key={type} value={type} sx={{ flexDirection: 'column', gap: 0.5, py: 1, textTransform: 'none' }}>
          <Icon />
          {label}
          {/* Empty for the others, so that all names stand in one line. */}
          <Typography component="span" variant="caption" sx={{ minHeight: 16, color: 'var(--accent-main)' }}>
            {recommended ? 'Recommended' : ''}
          </Typography>
        </ToggleButton>
      )
    })}
  </ToggleButtonGroup>
)

interface ReformatOptionsDialogProps {
  open: boolean
  onClose: () => void
  onApply: (options: ReflowOptions) => void
  source: ShownFormat
  target: ShownFormat
}
/** How the slides get into a format of another shape. */
export function ReformatOptionsDialog({ open, onClose, onApply, source, target }: ReformatOptionsDialogProps) {
  const offered = listReflowChoices(source, target)
  const analysis = analyzeFormatChange(source, target)
  const [strategy, setStrategy] = useState<Strategy>(() => offered.find(({ recommended }) => recommended)!.type)
  const [direction, setDirection] = useState<'cw' | 'ccw'>('cw')
  const [textMode, setTextMode] = useState<TurnedTextMode>('scale-to-fit')
  const [gravity, setGravity] = useState<Gravity>('center')
  const [templateId, setTemplateId] = useState(reflowTemplates[0]!.id)
  const scaleFactor = target.width / source.width
  const options: Record<Strategy, Omit<ReflowOptions, 'type'>> = {
    reflow: {},
    scale: { scaleOptions: { scaleFactor } },
    rotate: { rotateOptions: { direction, rotateNonText: true, textMode } },
    crop: { cropOptions: { gravity } },
    template: { templateOptions: { templateId } },
  }
  const apply = () => {
    onApply({ type: strategy, ...options[strategy] })
    onClose()
  }
  return (
    <DialogFrame
      open={open}
      title="Reformat Options"
      onClose={onClose}
      maxWidth="sm"
      contentSx={{ display: 'grid', gap: 2 }}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton onClick={apply}>Apply</MainButton>
        </>
      }
    >
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'center', gap: 4 }}>
        <FormatPreviewBox format={source} label="From" largestSidePx={96} />
        <ArrowForward aria-hidden sx={{ color: 'var(--text-disabled)' }} />
        <FormatPreviewBox format={target} label="To" largestSidePx={96} />
      </Box>
      {analysis.isOrientationChange && (
        <Typography>
          <strong>Orientation change detected.</strong>
          {` The canvas will change from ${analysis.sourceOrientation} to ${analysis.targetOrientation}.`}
        </Typography>
      )}
      <Divider />
      <Typography variant="subtitle1">Reformat Strategy</Typography>
      <Strategies offered={offered} chosen={strategy} choose={setStrategy} />
      <Typography sx={{ fontStyle: 'italic', color: 'text.secondary' }}>
        {offered.find(({ type }) => type === strategy)?.reason}
      </Typography>
      {strategy !== 'reflow' && (
        <>
          <Divider />
          <Typography variant="subtitle1">Options</Typography>
        </>
      )}
      {strategy === 'rotate' && (
        <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 2 }}>
          <ChoiceField label="Rotation Direction" value={direction} choices={directions} choose={setDirection} />
          <ChoiceField label="Text Handling" value={textMode} choices={textModes} choose={setTextMode} />
        </Box>
      )}
      {strategy === 'crop' && (
        <ChoiceField label="Content Position" value={gravity} choices={gravities} choose={setGravity} />
      )}
      {strategy === 'template' && (
        <>
          <ChoiceField label="Template" value={templateId} choices={templateNames} choose={setTemplateId} />
          <Typography color="textSecondary">
            {reflowTemplates.find(({ id }) => id === templateId)?.description}
          </Typography>
        </>
      )}
      {strategy === 'scale' && (
        <Typography>
          All content will be scaled uniformly by <strong>{Math.round(scaleFactor * 100)}%</strong>. The design will
          look identical at the new size.
        </Typography>
      )}
    </DialogFrame>
  )
}
