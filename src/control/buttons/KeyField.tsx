import TextField from '@mui/material/TextField'
import type { KeyboardEvent } from 'react'
import { listCommands } from '../../ui/commands/registry.ts'
import { keysOf } from '../../ui/keys/bindings.ts'
import { nameOfKey, showKeys } from '../../ui/keys/chords.ts'
import { labelOf } from './buttonActions.ts'
import { buttonsWithKeys } from './buttonKeys.ts'

interface Props {
  buttonId: string
  keys: string
  onChange: (keys: string) => void
}

function ownerOf({ buttonId, keys }: Props): string | undefined {
  const button = buttonsWithKeys().find(({ id, hotkey }) => id !== buttonId && hotkey === keys)
  // A single letter is a tool only on the canvas.
  return button
    ? labelOf(button)
    : listCommands().find((command) => keys.length > 1 && command.keys.includes(keys))?.title
}

/** Takes the keys that are pressed in it. */
export function KeyField(props: Props) {
  const { keys, onChange } = props
  const take = (event: KeyboardEvent) => {
    const { key, shiftKey } = event
    const name = nameOfKey(event)
    const plain = /^[a-z\d]$/.test(name) ? `${shiftKey ? 'Shift+' : ''}${name.toUpperCase()}` : null
    const pressed = ['Backspace', 'Delete'].includes(key) ? '' : (keysOf(event.nativeEvent) ?? plain)
    if (pressed === null) return
    event.preventDefault()
    onChange(pressed)
  }
  const owner = keys && ownerOf(props)
  return (
    <TextField
      label="Key"
      value={keys && showKeys(keys)}
      placeholder="Press a key"
      color={owner ? 'warning' : 'primary'}
      helperText={owner ? `“${owner}” has this key too.` : 'Presses the button in Present. Backspace takes it away.'}
      onKeyDown={take}
      slotProps={{ htmlInput: { readOnly: true } }}
    />
  )
}
