import Add from '@mui/icons-material/Add'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ListItemButton from '@mui/material/ListItemButton'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { caption, IconAction, oneLine } from '../../presenting/console/screens/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { listMacros, saveMacros, type Macro } from '../../services/providers/index.ts'
import { ActionList } from '../../ui/actions/ActionList.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'

const nameOf = ({ name }: Macro) => name.trim() || 'Macro'
const newMacro = (): Macro => ({ id: crypto.randomUUID(), name: '', actions: [] })

function MacroFields({
  macro,
  change,
  remove,
}: {
  macro: Macro
  change: (patch: Partial<Macro>) => void
  remove: () => void
}) {
  return (
    <Box sx={{ minWidth: 0, pt: 1, overflowY: 'auto' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 1.5 }}>
        <TextField
          fullWidth
          size="small"
          autoFocus={!macro.name}
          label="Name"
          value={macro.name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <IconAction label="Delete macro" Icon={DeleteOutlined} onClick={remove} />
      </Box>
      <ActionList initial={macro.actions} onChange={(actions) => change({ actions })} />
    </Box>
  )
}

/** All macros; nothing of it is kept before "Save". */
export function MacrosDialog({ onClose }: { onClose: () => void }) {
  const [former] = useState(listMacros)
  const [macros, setMacros] = useState(() => [...former])
  const [chosenId, choose] = useState<string>()
  const [problem, setProblem] = useState<string | null>(null)
  const chosen = macros.find(({ id }) => id === chosenId) ?? macros[0]
  const add = (macro = newMacro()) => {
    setMacros([...macros, macro])
    choose(macro.id)
  }
  const save = () =>
    saveMacros(
      macros.map((macro) => ({ ...macro, name: nameOf(macro) })),
      former,
    ).then(onClose, (error: unknown) => setProblem(errorText(error)))
  const buttons = (
    <>
      <QuietButton onClick={onClose}>Cancel</QuietButton>
      <MainButton onClick={() => void save()}>Save</MainButton>
    </>
  )
  const status = problem && (
    <Box role="alert" sx={{ color: 'error.main' }}>
      {problem}
    </Box>
  )
  return (
    <DialogFrame
      title="Macros"
      maxWidth="md"
      ignoresBackdrop
      onClose={onClose}
      status={status}
      actions={buttons}
      paperSx={{ height: 600 }}
      contentSx={{ display: 'grid', gridTemplate: 'minmax(0, 1fr) / 200px minmax(0, 1fr)', gap: 2, pt: 0 }}
    >
      <Box sx={{ pt: 1, overflowY: 'auto' }}>
        {macros.map((macro) => (
          <ListItemButton
            key={macro.id}
            selected={macro === chosen}
            onClick={() => choose(macro.id)}
            sx={{ borderRadius: 1 }}
          >
            <Box sx={oneLine}>{nameOf(macro)}</Box>
          </ListItemButton>
        ))}
        <Button startIcon={<Add />} onClick={() => add()}>
          New macro
        </Button>
      </Box>
      {!chosen && (
        <Box sx={{ ...caption, fontSize: 13, m: 'auto', maxWidth: 340, textAlign: 'center' }}>
          A macro runs several actions one after the other. Put it on a button or a slide to use it.
        </Box>
      )}
      {chosen && (
        <MacroFields
          key={chosen.id}
          macro={chosen}
          change={(patch) => setMacros(macros.with(macros.indexOf(chosen), { ...chosen, ...patch }))}
          remove={() => setMacros(macros.filter((macro) => macro !== chosen))}
        />
      )}
    </DialogFrame>
  )
}
