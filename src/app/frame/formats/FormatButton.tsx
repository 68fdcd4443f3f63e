import { lazy } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ChoiceButton } from '../../../ui/menus/ChoiceButton.tsx'
import { activeFormat, hasFormatMenu } from './formatChoice.ts'
import { FormatShape } from '../../../ui/formats/FormatShape.tsx'

const FormatMenu = lazy(async () => ({ default: (await import('./FormatMenu.tsx')).FormatMenu }))

/** Which screens the slides are being made for. */
export function FormatButton() {
  const isShown = useEditorStore(hasFormatMenu)
  const format = useEditorStore(activeFormat)
  if (!isShown || !format) return null
  const { width, height, label, shortLabel } = format
  return (
    <ChoiceButton
      name={`Format: ${label}`}
      hint={`${label}, ${width} × ${height}`}
      menu={(anchor, close) => <FormatMenu anchor={anchor} onClose={close} />}
    >
      <FormatShape format={format} size={16} />
      {shortLabel}
    </ChoiceButton>
  )
}
