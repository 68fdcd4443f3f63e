import Box from '@mui/material/Box'
import InputBase from '@mui/material/InputBase'
import Paper from '@mui/material/Paper'
import Typography from '@mui/material/Typography'
import { useEffect, useEffectEvent, useId, useMemo, useRef, useState, type KeyboardEvent, type RefObject } from 'react'
import { createPortal } from 'react-dom'
import { FontPickerFacets } from './FontPickerFacets.tsx'
import { FontPickerRow } from './FontPickerRow.tsx'
import {
  filterFontChoices,
  hasFacets,
  listFontChoices,
  noFacets,
  popoverWidth,
  readRecentFonts,
  sectionFontChoices,
  type PopoverPlace,
} from './fontChoices.ts'
import { classifyFonts, getCachedClassification } from './fontClassifier.ts'
import { useFonts } from './useFonts.ts'

interface PopoverProps {
  value: string
  manifestFonts?: readonly string[]
  curatedOnly?: boolean
  place: PopoverPlace
  trigger: RefObject<HTMLElement | null>
  onClose: () => void
  onChoose: (family: string) => void
  onEnter: (family: string) => void
  onLeave: () => void
}

/** Shared by all pickers, so that the next one opens where the last was left. */
let scrollOffset = 0

/** Looks at the fonts while the list is open, and says from time to time that more are known. */
function useClassification(families: readonly string[]): number {
  const [progress, setProgress] = useState(0)
  useEffect(() => {
    const controller = new AbortController()
    const onProgress = (done: number, total: number) => {
      if (!controller.signal.aborted && (done === total || done % 10 === 0)) setProgress((count) => count + 1)
    }
    void classifyFonts(families, { concurrency: 6, onProgress, signal: controller.signal })
    return () => controller.abort()
  }, [families])
  return progress
}

function useOutsidePress(inside: RefObject<HTMLElement | null>[], onPress: () => void): void {
  const listen = useEffectEvent(({ target }: MouseEvent) => {
    if (!inside.some((part) => part.current?.contains(target as Node))) onPress()
  })
  useEffect(() => {
    const onMouseDown = (event: MouseEvent) => listen(event)
    document.addEventListener('mousedown', onMouseDown)
    return () => document.removeEventListener('mousedown', onMouseDown)
  }, [])
}

function useFontSections({ value, manifestFonts, curatedOnly }: PopoverProps) {
  const { curatedFonts, systemFonts, popularFonts } = useFonts()
  const [search, setSearch] = useState('')
  const [facets, setFacets] = useState(noFacets)
  const [recent] = useState(readRecentFonts)
  const choices = useMemo(
    () =>
      listFontChoices({
        value,
        excluded: manifestFonts,
        curated: curatedFonts,
        installed: systemFonts,
        popular: popularFonts,
        curatedOnly,
      }),
    [value, manifestFonts, curatedFonts, systemFonts, popularFonts, curatedOnly],
  )
  const families = useMemo(() => choices.map((choice) => choice.family), [choices])
  useClassification(families)
  const isSearching = search.trim() !== '' || hasFacets(facets)
  const found = filterFontChoices(choices, search, facets, getCachedClassification)
  const sections = sectionFontChoices(found, recent, isSearching)
  return { sections, search, setSearch, facets, setFacets }
}

export function FontPickerPopover(props: PopoverProps) {
  const { value, place, trigger, curatedOnly, onClose, onChoose, onEnter, onLeave } = props
  const { sections, search, setSearch, facets, setFacets } = useFontSections(props)
  const popover = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const rowId = useId()
  const [active, setActive] = useState<string | null>(null)
  const shown = sections.flatMap((section) => section.choices.map((choice) => choice.family))
  useOutsidePress([popover, trigger], onClose)
  useEffect(() => void (list.current!.scrollTop = scrollOffset), [])

  const activate = (family: string) => {
    setActive(family)
    onEnter(family)
    document.getElementById(`${rowId}${family}`)?.scrollIntoView({ block: 'nearest' })
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      const at = active === null ? (step > 0 ? -1 : 0) : shown.indexOf(active)
      const next = shown.at((at + step) % shown.length)
      if (next) activate(next)
    } else if (event.key === 'Enter' && active !== null && shown.includes(active)) onChoose(active)
    else if (event.key === 'Escape') {
      onClose()
      trigger.current?.focus()
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  return createPortal(
    <Paper
      ref={popover}
      id="font-picker-dropdown"
      data-keep-text-edit
      elevation={8}
      onKeyDown={onKeyDown}
      sx={{
        position: 'fixed',
        ...place,
        width: popoverWidth,
        zIndex: 'tooltip',
        display: 'flex',
        flexDirection: 'column',
        overflow: 'hidden',
        border: 1,
        borderColor: 'divider',
      }}
    >
      <InputBase
        autoFocus
        placeholder="Search fonts..."
        value={search}
        onChange={(event) => setSearch(event.target.value)}
        slotProps={{
          input: {
            'aria-label': 'Search fonts',
            role: 'combobox',
            'aria-expanded': true,
            'aria-controls': `${rowId}list`,
            'aria-activedescendant': active === null ? undefined : `${rowId}${active}`,
          },
        }}
        sx={{ px: 1.5, py: 0.75 }}
      />
      <FontPickerFacets facets={facets} onChange={setFacets} />
      <Box
        ref={list}
        id={`${rowId}list`}
        role="listbox"
        aria-label="Fonts"
        onScroll={(event) => (scrollOffset = event.currentTarget.scrollTop)}
        sx={{ overflowY: 'auto', minHeight: 100, borderTop: 1, borderColor: 'divider', py: 0.5 }}
      >
        {!shown.length && (
          <Typography variant="body2" color="text.secondary" sx={{ px: 1.5, py: 2 }}>
            {search.trim() ? 'No fonts found' : 'No fonts match these filters'}
          </Typography>
        )}
        {sections.map(({ heading, choices }, index) => (
          <Box
            key={heading ?? 'all'}
            role="group"
            aria-label={heading}
            sx={index ? { borderTop: 1, borderColor: 'divider', mt: 0.5 } : undefined}
          >
            {heading && (
              <Typography variant="overline" color="text.secondary" sx={{ px: 1.5 }}>
                {heading}
              </Typography>
            )}
            {choices.map((choice) => (
              <FontPickerRow
                key={choice.family}
                id={`${rowId}${choice.family}`}
                choice={choice}
                isChosen={choice.family === value}
                isActive={choice.family === active}
                showsOrigin={!curatedOnly}
                onEnter={() => {
                  setActive(choice.family)
                  onEnter(choice.family)
                }}
                onLeave={() => {
                  setActive(null)
                  onLeave()
                }}
                onChoose={() => onChoose(choice.family)}
              />
            ))}
          </Box>
        ))}
      </Box>
    </Paper>,
    document.body,
  )
}
