import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { Suspense, useState, type ComponentType } from 'react'
import { MotionEditorPopover } from '../../editor/index.ts'
import type { ButtonAction } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { transitionLabel } from '../../motion/editing/labels.ts'
import { AddPresentationDialog } from '../../playlists/index.ts'
import { dropdown, listOverlays } from '../../presenting/console/index.ts'
import { OverlayTemplateDialog } from '../../presenting/console/screens/index.ts'
import { findProvider, listMacros, type OptionField } from '../../services/providers/index.ts'
import { ActionField, emptyAction } from '../../ui/actions/ActionBindingRow.tsx'
import { ActionOptionFields } from '../../ui/actions/ActionOptionFields.tsx'
import { describeButtonAction, type ActionChoice } from './buttonActions.ts'

export interface ActionProps {
  action: ButtonAction
  onChange: (action: ButtonAction) => void
}

function PresentationField({ action, onChange }: ActionProps) {
  const [isChoosing, setChoosing] = useState(false)
  return (
    <>
      <Button variant="outlined" aria-haspopup="dialog" onClick={() => setChoosing(true)}>
        {action.presentationName ? `Presentation: ${describeButtonAction(action)}` : 'Choose presentation…'}
      </Button>
      <Suspense fallback={null}>
        {isChoosing && (
          <AddPresentationDialog
            playlistType={undefined}
            title="Choose Presentation"
            onPick={(presentationRef, presentationName) => {
              setChoosing(false)
              onChange({ ...action, presentationRef, presentationName })
            }}
            onCancel={() => setChoosing(false)}
          />
        )}
      </Suspense>
    </>
  )
}

const AddressField = ({ action, onChange }: ActionProps) => (
  <TextField
    label="Address"
    value={action.httpUrl ?? ''}
    helperText="Begins with http:// or https://. Each press sends it one GET request."
    onChange={({ target }) => onChange({ ...action, httpUrl: target.value })}
  />
)

const BindingField = ({ action, onChange }: ActionProps) => (
  <ActionField
    action={{ ...emptyAction, ...action.binding }}
    onChange={(binding) =>
      onChange({
        ...action,
        type: findProvider(binding.providerId)?.type === 'module' ? 'companion' : 'databinding',
        binding,
      })
    }
  />
)

const targetField = (label: string, all: readonly { id: string; name: string }[], emptyText: string): OptionField => ({
  ...dropdown(
    'localTarget',
    label,
    all.map(({ id, name }) => ({ id, label: name })),
    emptyText,
  ),
  default: '',
})
const Choices = ({ action, onChange, fields }: ActionProps & { fields: OptionField[] }) => (
  <ActionOptionFields
    fields={fields}
    values={{ ...action }}
    onChange={(values) => onChange({ ...action, ...values })}
  />
)
const MacroField = (props: ActionProps) => (
  <Choices
    {...props}
    fields={[targetField('Macro', listMacros(), 'No macros yet: make one under Macros, at the bottom.')]}
  />
)

const showFor = dropdown('showForMs', 'Show for', [
  { id: 0, label: 'Until pressed again' },
  ...[3, 5, 8, 10, 15, 20, 30, 60].map((seconds) => ({ id: seconds * 1000, label: `${seconds}s` })),
])

function OverlayMotion({ action, onChange }: ActionProps) {
  const [edited, setEdited] = useState<'on' | 'off' | null>(null)
  const usual = useEditorStore((state) => state.ctrlGlobalTransitions.overlay)
  const { transition = {} } = action
  const names = { on: 'Arrive', off: 'Leave' }
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
      {(['on', 'off'] as const).map((side) => (
        <Button key={side} variant="outlined" color="inherit" aria-haspopup="dialog" onClick={() => setEdited(side)}>
          {`${names[side]}: ${transitionLabel(transition[side])}`}
        </Button>
      ))}
      {edited && (
        <MotionEditorPopover
          scopeLabel={names[edited]}
          bandLabel="Overlays"
          canClear
          value={transition[edited]}
          inheritFrom={{ scope: 'global', summary: transitionLabel(usual) }}
          onCommit={(chosen) => onChange({ ...action, transition: { ...transition, [edited]: chosen } })}
          onClose={() => setEdited(null)}
        />
      )}
    </Box>
  )
}

function OverlayFields(props: ActionProps) {
  const overlays = listOverlays(useEditorStore.getState()).map(({ slide }) => slide)
  return (
    <>
      <Choices {...props} fields={[targetField('Overlay', overlays, 'No overlays yet'), showFor]} />
      <OverlayMotion {...props} />
    </>
  )
}

function PouredOverlayFields(props: ActionProps) {
  const { action, onChange } = props
  const [isEditing, setEditing] = useState(false)
  return (
    <>
      <Button variant="outlined" aria-haspopup="dialog" onClick={() => setEditing(true)}>
        {action.pourSpec ? `Overlay: ${describeButtonAction(action)}` : 'Choose its kind and words…'}
      </Button>
      <Choices {...props} fields={[showFor]} />
      <OverlayMotion {...props} />
      {isEditing && (
        <OverlayTemplateDialog
          initial={action.pourSpec}
          onCreated={(pourSpec) =>
            onChange({ ...action, pourSpec, localTarget: action.localTarget ?? crypto.randomUUID() })
          }
          onClose={() => setEditing(false)}
        />
      )}
    </>
  )
}

/** What each kind of action has to be told. */
export const actionFields: Record<NonNullable<ActionChoice['fields']>, ComponentType<ActionProps>> = {
  presentation: PresentationField,
  address: AddressField,
  binding: BindingField,
  macro: MacroField,
  overlay: OverlayFields,
  pouredOverlay: PouredOverlayFields,
}
