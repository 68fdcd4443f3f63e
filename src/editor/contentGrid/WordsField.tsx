import TextField, { type TextFieldProps } from '@mui/material/TextField'
import { useEffect, useEffectEvent, useState } from 'react'

type Props = Pick<TextFieldProps, 'label' | 'placeholder' | 'minRows'> & {
  value: string
  onCommit: (text: string) => void
}
const pauseMs = 1500

/** Several lines, written when the typist pauses or leaves, and when the field goes away under the cursor. */
export function WordsField({ value, onCommit, ...look }: Props) {
  const [typed, setTyped] = useState<string | null>(null)
  const write = () => {
    if (typed !== null && typed !== value) onCommit(typed)
  }
  const writeLater = useEffectEvent(write)
  useEffect(() => () => writeLater(), [])
  useEffect(() => {
    const timer = typed === null ? undefined : setTimeout(() => writeLater(), pauseMs)
    return () => clearTimeout(timer)
  }, [typed])
  const leave = () => {
    write()
    setTyped(null)
  }
  return (
    <TextField
      {...look}
      multiline
      fullWidth
      size="small"
      value={typed ?? value}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={leave}
      slotProps={{ inputLabel: { shrink: true } }}
    />
  )
}
