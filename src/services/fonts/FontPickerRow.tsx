/*
 * Draws one option of a font list, with the family name set in its own face. useOwnFont watches
 * the button through the ref it hands out, and asks for the web font when the row nears the
 * visible part. Until isWebFontLoaded confirms the family, the name is drawn at half opacity.
 * Which row is chosen or active is decided by the parent, and the row only reports enter, leave
 * and click back.
 */
import Check from '@mui/icons-material/Check'
import Box from '@mui/material/Box'
import { useEffect, useRef, useState } from 'react'
import { originLabels, type FontChoice } from './fontChoices.ts'
import { isWebFontLoaded, loadWebFont } from './webFonts.ts'

interface RowProps {
  id: string
  choice: FontChoice
  isChosen: boolean
  isActive: boolean
  showsOrigin: boolean
  onEnter: () => void
  onLeave: () => void
  onChoose: () => void
}
/**
 * Counts the tries after the first. The waits grow with each one: 500, 1000 and 1500 ms, so a
 * family is asked for at most four times in about three seconds of waiting.
 */
const retries = 3
const retryMs = 500

/** Loads the family once the row comes near the visible part of its list. */
function useOwnFont(family: string) {
  const row = useRef<HTMLButtonElement>(null)
  const [isLoaded, setLoaded] = useState(() => isWebFontLoaded(family))
  useEffect(() => {
    if (isLoaded) return
    let timer = 0
    let isMounted = true
    const load = async (attempt: number) => {
      await loadWebFont(family, [400, 700])
      // The row may have gone during the await. Going on would start a timer that the cleanup has
      // already missed.
      if (!isMounted) return
      if (isWebFontLoaded(family)) setLoaded(true)
      else if (attempt < retries) timer = window.setTimeout(() => void load(attempt + 1), retryMs * (attempt + 1))
    }
    // Outside a listbox this is null, and the observer then measures against the viewport.
    const list = row.current!.closest('[role=listbox]')
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return
        // Stops watching before the load starts, so scrolling back and forth can't start a second
        // chain of tries.
        observer.disconnect()
        void load(0)
      },
      { root: list, rootMargin: '200px 0px' },
    )
    observer.observe(row.current!)
    return () => {
      isMounted = false
      observer.disconnect()
      clearTimeout(timer)
    }
  }, [family, isLoaded])
  return { row, isLoaded }
}

export function FontPickerRow({ choice, isChosen, isActive, showsOrigin, ...row }: RowProps) {
  const { family, origin } = choice
  const own = useOwnFont(family)
  return (
    <Box
      component="button"
      type="button"
      role="option"
      id={row.id}
      ref={own.row}
      aria-selected={isChosen}
      tabIndex={-1}
      onMouseEnter={row.onEnter}
      onMouseLeave={row.onLeave}
      onClick={row.onChoose}
      sx={{
        display: 'flex',
        alignItems: 'center',
        gap: 1,
        width: '100%',
        minHeight: 32,
        px: 1.5,
        border: 0,
        color: 'text.primary',
        bgcolor: isActive ? 'action.hover' : isChosen ? 'action.selected' : 'transparent',
        cursor: 'pointer',
        textAlign: 'left',
      }}
    >
      <Box
        component="span"
        sx={{
          flex: 1,
          minWidth: 0,
          overflow: 'hidden',
          textOverflow: 'ellipsis',
          whiteSpace: 'nowrap',
          fontSize: 15,
          fontFamily: `"${family}", sans-serif`,
          opacity: own.isLoaded ? 1 : 0.5,
        }}
      >
        {family}
      </Box>
      {showsOrigin && origin && (
        <Box component="span" sx={{ color: 'text.disabled', fontSize: 11 }}>
          {originLabels[origin]}
        </Box>
      )}
      {isChosen && <Check sx={{ fontSize: 16, color: 'primary.main' }} />}
    </Box>
  )
}
