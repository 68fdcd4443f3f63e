import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Slider from '@mui/material/Slider'
import { useState, type ReactNode } from 'react'
import type { EffectParamDef } from '../../../fills/effectParams.ts'
import { ColorSwatch } from '../../colors/ColorSwatch.tsx'
import { AngleKnob } from '../../inspector/AngleKnob.tsx'
import { NumberField } from '../../inspector/NumberField.tsx'
import { SelectField } from '../../inspector/SelectField.tsx'
import { SwitchField } from '../../inspector/SwitchField.tsx'

export interface EditorProps {
  values: Readonly<Record<string, unknown>>
  /** Each new value, also while somebody drags. A field that is undefined is to be taken away. */
  onChange: (patch: Record<string, unknown>) => void
  /** Once at the end of an edit. */
  onCommit: () => void
}
type Of<Kind> = Omit<EditorProps, 'values'> & { param: Extract<EffectParamDef, { kind: Kind }> }

const Line = ({ label, children }: { label: string; children: ReactNode }) => (
  <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 1, minHeight: 28 }}>
    <Box sx={{ fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>{label}</Box>
    {children}
  </Box>
)

function StyleSlider({ param, value, onChange, onCommit }: Of<'slider'> & { value: number }) {
  const { key, label, min, max, step, suffix, shownTimes = 1 } = param
  const shared = { value: value * shownTimes, min, max, step }
  const write = (shown: number) => onChange({ [key]: shown / shownTimes })
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)' }}>
      <NumberField
        {...shared}
        label={label}
        decimals={step < 1 ? 2 : 0}
        endAdornment={suffix}
        onChange={write}
        onCommit={onCommit}
      />
      <Slider
        {...shared}
        size="small"
        aria-label={`${label} slider`}
        onChange={(_event, shown) => write(shown)}
        onChangeCommitted={onCommit}
        sx={{ width: 'auto', mx: 0.75, py: 1 }}
      />
    </Box>
  )
}

function Control({ param, values, ...edit }: EditorProps & { param: EffectParamDef }) {
  const { key, label } = param
  const { onChange, onCommit } = edit
  const stored = <Value,>(otherwise: Value) =>
    typeof values[key] === typeof otherwise ? (values[key] as Value) : otherwise
  if (param.kind === 'slider') return <StyleSlider param={param} value={stored(param.default)} {...edit} />
  const choose = (chosen: string | boolean) => {
    onChange({ [key]: chosen })
    onCommit()
  }
  if (param.kind === 'toggle') return <SwitchField label={label} isOn={stored(param.default)} onChange={choose} />
  if (param.kind === 'choice')
    return <SelectField label={label} value={stored(param.default)} options={param.options} onChange={choose} />
  // A colour chosen by hand no longer follows the swatch that it came from.
  const recolor = (color: string) =>
    onChange({ [key]: color, [key === 'stroke' ? 'strokeColorRef' : `${key}Ref`]: undefined })
  return (
    <Line label={label}>
      {param.kind === 'color' && (
        <ColorSwatch
          label={label}
          sizePx={20}
          color={stored(param.default)}
          onChange={recolor}
          onChangeComplete={onCommit}
        />
      )}
      {param.kind === 'angle' && (
        <AngleKnob
          label={label}
          value={stored(param.default)}
          onChange={(degrees) => onChange({ [key]: degrees })}
          onChangeCommitted={onCommit}
        />
      )}
    </Line>
  )
}

/** One control for each parameter. */
export function ParamControls({ params, ...editor }: EditorProps & { params: readonly EffectParamDef[] }) {
  const [showsAll, setShowsAll] = useState(false)
  const simple = params.filter(({ tier }) => tier !== 'advanced')
  return (
    <>
      {(showsAll ? params : simple).map((param) => (
        <Control key={param.key} param={param} {...editor} />
      ))}
      {simple.length < params.length && (
        <Button size="small" onClick={() => setShowsAll(!showsAll)} sx={{ justifySelf: 'start' }}>
          {showsAll ? 'Simple' : 'All settings'}
        </Button>
      )}
    </>
  )
}
