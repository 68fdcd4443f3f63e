import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { HexColorPicker } from 'react-colorful'
import type { SwatchRef } from '../../fills/swatchRef.ts'
import { CommitTextField } from '../fields/CommitTextField.tsx'
import { WithButtons } from '../fields/fieldLayout.tsx'
import { EyedropperButton } from './EyedropperButton.tsx'
import { SwatchPalette } from './SwatchPalette.tsx'
import { toHexColor } from './toHexColor.ts'
import { useThrottledCallback } from './useThrottledCallback.ts'

export interface ColorEdits {
  /** Each new colour, also while somebody drags. Only one from the palette comes with a reference. */
  onChange: (color: string, colorRef?: SwatchRef) => void
  /** Once at the end of an edit. */
  onChangeComplete?: (() => void) | undefined
}
interface Props extends ColorEdits {
  color: string
  /** Off where the colour is kept without a reference. */
  offersSwatches?: boolean | undefined
}

/** All ways to a colour. What was dragged and typed is one edit, which ends when the panel goes away. */
export function ColorPickerPanel({ color, offersSwatches = true, onChange, onChangeComplete }: Props) {
  const [edited, setEdited] = useState(() => toHexColor(color))
  const isOwed = useRef(false)
  const send = useThrottledCallback((next: string) => onChange(next))
  const finish = useEffectEvent(() => {
    send.flush()
    if (isOwed.current) onChangeComplete?.()
    isOwed.current = false
  })
  useEffect(() => () => finish(), [])
  const writeBy = (write: (next: string) => void) => (next: string) => {
    setEdited(next)
    isOwed.current = true
    write(next)
  }
  const pick = (next: string, colorRef?: SwatchRef) => {
    send.flush()
    setEdited(next)
    isOwed.current = false
    onChange(next, colorRef)
    onChangeComplete?.()
  }
  return (
    <>
      <HexColorPicker color={edited} onChange={(next) => writeBy(send.call)(next)} />
      <WithButtons>
        <CommitTextField
          label="Hex color"
          showsLabel={false}
          placeholder="#1A2B3C"
          commitOnValidHex
          value={edited}
          onChange={(next) => writeBy(onChange)(next)}
        />
        <div>
          <EyedropperButton onColorPick={pick} />
        </div>
      </WithButtons>
      {offersSwatches && <SwatchPalette currentColor={edited} onPick={pick} />}
    </>
  )
}
