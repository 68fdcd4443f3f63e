import Chip from '@mui/material/Chip'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { useState } from 'react'
import type { SwatchKind } from '../../../fills/swatchRef.ts'
import { MainButton, QuietButton } from '../../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../../ui/dialogs/Section.tsx'
import TextField from '@mui/material/TextField'
import type { EditProps } from '../editDialogs.tsx'
import { StylePreview, type StyleValue } from '../SwatchTilePreview.tsx'
import { StyleFillsEditor } from './fillPanels.tsx'
import {
  StyleAdjustmentsEditor,
  StyleCornerEditor,
  StyleEffectsEditor,
  StyleMaskEditor,
  StylePlaybackEditor,
  StyleStrokeEditor,
  TextStyleFontEditor,
  type PartProps,
} from './styleEditors.tsx'

type EditorProps = PartProps<StyleValue> & { kind: SwatchKind }
const partOf = <Name extends keyof StyleValue>(name: Name, { value, onChange }: EditorProps, empty: object = {}) => ({
  value: (value[name] ?? empty) as NonNullable<StyleValue[Name]>,
  onChange: (part: StyleValue[Name]) => onChange({ ...value, [name]: part }),
})
const editors = {
  Font: (props: EditorProps) => <TextStyleFontEditor {...partOf('font', props)} />,
  Fills: (props: EditorProps) => <StyleFillsEditor kind={props.kind} {...partOf('fills', props, [])} />,
  Stroke: (props: EditorProps) => (
    <StyleStrokeEditor variant={props.kind === 'vector-style' ? 'vector' : 'shape'} {...partOf('stroke', props)} />
  ),
  Effects: (props: EditorProps) => <StyleEffectsEditor {...partOf('effects', props)} />,
  Mask: (props: EditorProps) => <StyleMaskEditor {...partOf('luminanceMask', props)} />,
  Adjustments: (props: EditorProps) => <StyleAdjustmentsEditor {...partOf('adjustments', props)} />,
  Corner: StyleCornerEditor,
  // A style that was saved from a clip names the clip's own way of playing.
  Playback: ({ value: { playbackMode, playbackRate, playback, ...value }, onChange }: EditorProps) => (
    <StylePlaybackEditor
      value={{
        ...(playbackMode && { loop: playbackMode === 'loop' }),
        ...(playbackRate && { rate: playbackRate }),
        ...playback,
      }}
      onChange={(next) => onChange({ ...value, playback: next })}
    />
  ),
}
const tabsOfKind: Partial<Record<SwatchKind, (keyof typeof editors)[]>> = {
  'text-style': ['Font', 'Fills', 'Effects', 'Mask'],
  'shape-style': ['Fills', 'Stroke', 'Effects', 'Corner'],
  'vector-style': ['Fills', 'Stroke', 'Effects'],
  'image-style': ['Adjustments', 'Effects', 'Corner'],
  'video-style': ['Adjustments', 'Effects', 'Corner', 'Playback'],
}

export function EditStyleDialog({ open, swatch, onCancel, onSave }: EditProps) {
  const { kind } = swatch
  const tabs = tabsOfKind[kind] ?? ['Font']
  const [tab, setTab] = useState(tabs[0]!)
  const [name, setName] = useState(swatch.name)
  const [value, setValue] = useState((swatch.value ?? {}) as StyleValue)
  const Editor = editors[tab]
  return (
    <DialogFrame
      open={open}
      title="Edit Style"
      beside={<Chip size="small" label={kind} />}
      onClose={onCancel}
      ignoresBackdrop
      paperSx={{ maxWidth: 'min(720px, 94vw)', height: 520, maxHeight: '90vh' }}
      top={
        <>
          <TextField label="Name" value={name} onChange={({ target }) => setName(target.value)} />
          <Tabs
            value={tab}
            onChange={(_event, next: typeof tab) => setTab(next)}
            variant="scrollable"
            aria-label="Parts of the style"
          >
            {tabs.map((label) => (
              <Tab key={label} label={label} value={label} />
            ))}
          </Tabs>
        </>
      }
      contentSx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) 280px', gap: 3, alignItems: 'start' }}
      actions={
        <>
          <QuietButton onClick={onCancel}>Cancel</QuietButton>
          <MainButton
            onClick={() => onSave({ ...swatch, name: name.trim() || swatch.name, value, lastModified: Date.now() })}
          >
            Save
          </MainButton>
        </>
      }
    >
      <div role="tabpanel" aria-label={tab}>
        <Editor {...{ kind, value }} onChange={setValue} />
      </div>
      <Section title="Preview">
        <StylePreview {...{ kind, value }} />
      </Section>
    </DialogFrame>
  )
}
