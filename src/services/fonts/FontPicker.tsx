import ExpandMore from '@mui/icons-material/ExpandMore'
import Button from '@mui/material/Button'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { FontPickerPopover } from './FontPickerPopover.tsx'
import { placePopover, rememberRecentFont, type PopoverPlace } from './fontChoices.ts'
import { useFonts } from './useFonts.ts'

export interface FontPickerProps {
  value: string
  onChange: (family: string) => void
  /** Families to leave out. */
  manifestFonts?: readonly string[]
  curatedOnly?: boolean
  /** The family under the pointer; null when the preview ends. */
  onPreview?: (family: string | null) => void
  previewWeight?: number
}
const allWeights = [100, 200, 300, 400, 500, 600, 700, 800, 900]

/** Shows the hovered family on the canvas, and keeps it there until the chosen one has loaded. */
function usePreview({ onPreview, previewWeight, onChange }: FontPickerProps) {
  const { loadFont, isFontLoaded } = useFonts()
  const previewed = useRef<string | null>(null)
  const isChoosing = useRef(false)
  const end = () => {
    if (previewed.current === null) return
    previewed.current = null
    onPreview?.(null)
  }
  const endOnUnmount = useEffectEvent(end)
  useEffect(() => () => endOnUnmount(), [])
  return {
    enter: (family: string) => {
      previewed.current = family
      onPreview?.(family)
      if (isFontLoaded(family)) return
      const weights = previewWeight ? Array.from(new Set([previewWeight, 400])) : [400, 700]
      void loadFont(family, weights).then(() => {
        if (previewed.current === family) onPreview?.(family)
      })
    },
    leave: () => {
      if (!isChoosing.current) end()
    },
    choose: async (family: string) => {
      isChoosing.current = true
      await loadFont(family, allWeights)
      onChange(family)
      isChoosing.current = false
      previewed.current ??= family
      end()
    },
  }
}

/** A button with the current family that opens the list of all. */
export function FontPicker(props: FontPickerProps) {
  const { value } = props
  const { loadFont, isFontLoaded, systemFonts, requestSystemFonts, ensureCatalog } = useFonts()
  const trigger = useRef<HTMLButtonElement>(null)
  const [place, setPlace] = useState<PopoverPlace | null>(null)
  const preview = usePreview(props)

  useEffect(() => {
    if (value && !isFontLoaded(value)) void loadFont(value, allWeights)
  }, [value, isFontLoaded, loadFont])

  const close = () => {
    setPlace(null)
    preview.leave()
  }
  const toggle = () => {
    if (place) return close()
    if (!systemFonts.length) void requestSystemFonts()
    void ensureCatalog()
    setPlace(placePopover(trigger.current!.getBoundingClientRect(), { width: innerWidth, height: innerHeight }))
  }
  const choose = (family: string) => {
    void preview.choose(family)
    rememberRecentFont(family)
    setPlace(null)
    trigger.current?.focus()
  }
  return (
    <>
      <Button
        ref={trigger}
        fullWidth
        variant="outlined"
        color="inherit"
        size="small"
        endIcon={<ExpandMore />}
        aria-label={value ? `Font: ${value}` : 'Font'}
        aria-haspopup="listbox"
        aria-expanded={place !== null}
        onClick={toggle}
        sx={{ justifyContent: 'space-between', borderColor: 'divider', fontFamily: value && `"${value}", sans-serif` }}
      >
        {value || 'Select font...'}
      </Button>
      {place && (
        <FontPickerPopover
          {...props}
          place={place}
          trigger={trigger}
          onClose={close}
          onChoose={choose}
          onEnter={preview.enter}
          onLeave={preview.leave}
        />
      )}
    </>
  )
}
