import SearchIcon from '@mui/icons-material/Search'
import Box from '@mui/material/Box'
import Dialog from '@mui/material/Dialog'
import { styled } from '@mui/material/styles'
import { Command } from 'cmdk'
import { useEffect, useState, type KeyboardEvent } from 'react'
import { findCommand } from '../../ui/commands/registry.ts'
import { matchesKeys } from '../../ui/keys/chords.ts'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import { PaletteActionsMenu } from './PaletteActionsMenu.tsx'
import { PaletteProviderChips } from './PaletteProviderChips.tsx'
import { PaletteResultRow } from './PaletteResultRow.tsx'
import { RowsBelow } from './RowsBelow.tsx'
import { commandPalette, useCommandPalette } from '../../ui/palette/paletteState.ts'
import type { PaletteAction, PaletteContext, PaletteGroup, PaletteResult } from '../../ui/palette/types.ts'
import { usePaletteContext } from './usePaletteContext.ts'
import { usePaletteSearch } from './usePaletteSearch.ts'
import { PaletteSuggestions } from './PaletteSuggestions.tsx'
import { commandsProvider } from './commandsProvider.ts'

const SearchInput = styled(Command.Input)({
  flex: 1,
  minWidth: 0,
  padding: 0,
  color: 'var(--text-primary)',
  font: 'inherit',
  fontSize: 16,
  background: 'none',
  border: 0,
  outline: 'none',
  '&::placeholder': { color: 'var(--text-disabled)' },
})
const List = styled(Command.List)({
  maxHeight: '52vh',
  overflowY: 'auto',
  overscrollBehavior: 'contain',
  padding: '0 8px 8px',
  '& [cmdk-group-heading]': {
    padding: '10px 8px 4px',
    fontSize: 'var(--font-size-xs)',
    fontWeight: 600,
    color: 'var(--text-disabled)',
  },
  '& [cmdk-item]': {
    display: 'flex',
    padding: '6px 8px',
    borderRadius: 'var(--radius-md)',
    cursor: 'default',
    scrollMarginBlock: 8,
  },
  '& [cmdk-item][data-selected=true]': { background: 'var(--bg-surface)' },
})
const Note = styled('div')({ padding: '14px 8px', color: 'var(--text-secondary)' })

const setQuery = (query: string) => useCommandPalette.setState({ query })
const identityOf = ({ id, title }: PaletteResult) => `${id}__${title}`

/** One letter can find thousands of songs: drawing them all would hold up the next letter for seconds. */
const rowsAtOnce = 100

interface GroupProps {
  group: PaletteGroup
  query: string
  /** Offered in place of results. */
  words: readonly string[]
  context: PaletteContext
  select: (result: PaletteResult) => void
}
function ResultGroup({ group: { provider, results }, query, words, context, select }: GroupProps) {
  const [drawn, setDrawn] = useState({ query, count: rowsAtOnce })
  const count = drawn.query === query ? drawn.count : rowsAtOnce
  return (
    <Command.Group heading={provider.label}>
      {results.length === 0 &&
        (words.length ? <PaletteSuggestions words={words} choose={setQuery} /> : <Note>Searching…</Note>)}
      {results.slice(0, count).map((result) => (
        <Command.Item
          key={result.id}
          value={identityOf(result)}
          data-result-id={result.id}
          onSelect={() => select(result)}
        >
          <PaletteResultRow result={result} context={context} />
        </Command.Item>
      ))}
      {results.length > count && (
        <RowsBelow key={`${count} ${query}`} draw={() => setDrawn({ query, count: count + rowsAtOnce })} />
      )}
    </Command.Group>
  )
}

/** The keys that open it close it again. */
function useClosingKeys(): void {
  useEffect(
    () =>
      onKeys('overlay', (event) => {
        const isOwn = findCommand('command-palette')?.keys.some((keys) => matchesKeys(event, keys)) ?? false
        if (isOwn) commandPalette.close()
        return isOwn
      }),
    [],
  )
}

/** After the palette has given the focus back: what the action opens must keep it. */
function closeAndRun(action: PaletteAction | undefined, context: PaletteContext): void {
  if (!action) return
  commandPalette.close()
  setTimeout(() => action.run(context))
}

interface MoreActions {
  anchor: HTMLElement
  actions: PaletteAction[]
}
function useMoreActions(groups: readonly PaletteGroup[], highlighted: string, context: PaletteContext) {
  const [more, setMore] = useState<MoreActions | null>(null)
  const openMore = (event: Pick<Event, 'preventDefault'>) => {
    const result = groups.flatMap(({ results }) => results).find((one) => identityOf(one) === highlighted)
    const anchor = result && document.querySelector<HTMLElement>(`[data-result-id="${CSS.escape(result.id)}"]`)
    if (!anchor) return
    event.preventDefault()
    const actions = result.actions(context).slice(1)
    if (actions.length) setMore({ anchor, actions })
  }
  return { more, openMore }
}

/** The first result, also when it arrives late, until the person goes to another. */
function useHighlight(groups: readonly PaletteGroup[], query: string) {
  const [chosen, setChosen] = useState({ value: '', query: '', isMoved: false })
  const shown = groups.flatMap(({ results }) => results.map(identityOf))
  const isOwnChoice = chosen.isMoved && chosen.query === query && shown.includes(chosen.value)
  return {
    highlighted: isOwnChoice ? chosen.value : (shown[0] ?? ''),
    onValueChange: (value: string) => setChosen((known) => ({ ...known, value })),
    move: () => setChosen((known) => ({ ...known, query, isMoved: true })),
  }
}
const movingKeys = new Set(['ArrowDown', 'ArrowUp', 'Home', 'End'])

function PaletteContent() {
  const query = useCommandPalette((state) => state.query)
  const providerId = useCommandPalette((state) => state.providerId)
  const context = usePaletteContext()
  const found = usePaletteSearch(query, context, providerId)
  // Until something is typed all commands are listed, and what stood below them would never be seen.
  const isLong = ({ provider }: PaletteGroup) => Number(provider === commandsProvider && !query.trim())
  const groups = found.toSorted((a, b) => isLong(a) - isLong(b))
  const wordsOf = ({ provider }: PaletteGroup) => (query.trim() ? [] : (provider.suggestions?.() ?? []))
  const shown = groups.filter((group) => group.results.length > 0 || group.isLoading || wordsOf(group).length > 0)
  const { highlighted, onValueChange, move } = useHighlight(shown, query)
  const { more, openMore } = useMoreActions(shown, highlighted, context)
  useClosingKeys()
  const select = (result: PaletteResult) => closeAndRun(result.actions(context)[0], context)
  const onKeyDown = (event: KeyboardEvent) => {
    if (movingKeys.has(event.key)) move()
    if (event.key === 'ArrowRight' || (event.key === 'Enter' && event.altKey)) openMore(event)
  }
  return (
    <Command
      label="Search"
      shouldFilter={false}
      vimBindings={false}
      value={highlighted}
      onValueChange={onValueChange}
      onKeyDown={onKeyDown}
    >
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.25, px: 2, py: 1.75 }}>
        <SearchIcon aria-hidden sx={{ color: 'text.secondary' }} />
        <SearchInput
          autoFocus
          value={query}
          // The first letter replaces the last search.
          onFocus={({ target }) => target.select()}
          onValueChange={setQuery}
          placeholder="Search library, media, photos…  (or type a command)"
        />
      </Box>
      <PaletteProviderChips chosenId={providerId} choose={(providerId) => useCommandPalette.setState({ providerId })} />
      <List label="Results" onPointerMove={move} onContextMenu={openMore}>
        {shown.length === 0 && <Note>No results</Note>}
        {shown.map((group) => (
          <ResultGroup key={group.provider.id} {...{ group, query, context, select }} words={wordsOf(group)} />
        ))}
      </List>
      {more && (
        <PaletteActionsMenu {...more} run={(action) => closeAndRun(action, context)} close={commandPalette.close} />
      )}
    </Command>
  )
}

/** One search over everything that can be opened, used or done. */
export function CommandPalette() {
  const isDragging = useCommandPalette((state) => state.isDragging)
  return (
    <Dialog
      open
      fullWidth
      maxWidth="sm"
      transitionDuration={0}
      aria-label="Search"
      onClose={commandPalette.close}
      // The playlist behind must feel the drop.
      sx={isDragging ? { pointerEvents: 'none', '& .MuiDialog-container': { pointerEvents: 'none' } } : {}}
      slotProps={{
        container: { sx: { alignItems: 'flex-start' } },
        paper: { sx: { mt: '10vh', mx: 2, mb: 0, maxHeight: '70vh', pointerEvents: 'auto' } },
      }}
    >
      <PaletteContent />
    </Dialog>
  )
}
