import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Chip from '@mui/material/Chip'
import TextField from '@mui/material/TextField'
import { useVirtualizer } from '@tanstack/react-virtual'
import { useEffect, useRef, useState } from 'react'
import {
  effectivePack,
  overrideOf,
  packKeyOf,
  type PackOverride,
  type SiteCuration,
  type SitePack,
} from '../curation/records.ts'
import { filterPackRows, flagsOf, packFilters, type PackFlag } from '../curation/sitePacks.ts'
import { PackOverrideEditor } from './PackOverrideEditor.tsx'
import { Heading, line, Note, PackArt, type Loaded } from './paneParts.tsx'

const rowHeightPx = 36
const wideFromPx = 760
const cells = (isCompact: boolean) =>
  ({
    display: 'grid',
    gridTemplateColumns: isCompact
      ? '44px minmax(0, 1fr) 40px 40px'
      : '44px minmax(0, 3fr) minmax(0, 1.5fr) 40px 40px minmax(0, 2fr)',
    alignItems: 'center',
    gap: 1.5,
    px: 1,
    fontSize: 'var(--font-size-sm)',
    textAlign: 'left',
    '& > span': { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  }) as const

function useElementWidth() {
  const element = useRef<HTMLElement>(null)
  const [width, setWidth] = useState(0)
  useEffect(() => {
    const observer = new ResizeObserver(([seen]) => setWidth((last) => seen?.contentRect.width || last))
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [])
  return [element, width] as const
}

interface RowProps {
  pack: SitePack
  override: PackOverride
  top: number
  isSelected: boolean
  isCompact: boolean
  onSelect: () => void
}
function PackRow({ pack, override, top, isSelected, isCompact, onSelect }: RowProps) {
  const { art, title, kind, tags, items } = effectivePack(pack, override)
  const flags = flagsOf(pack, override).map((flag) => packFilters[flag].label.toLowerCase())
  const count = ({ length }: unknown[]) => (
    <Box component="span" sx={{ color: length ? undefined : 'warning.main' }}>
      {length}
    </Box>
  )
  const place = { position: 'absolute', top, left: 0, width: '100%', height: rowHeightPx, borderRadius: 1 } as const
  return (
    <ButtonBase
      focusRipple
      aria-label={title}
      aria-current={isSelected}
      onClick={onSelect}
      sx={{
        ...cells(isCompact),
        ...place,
        opacity: override.hidden ? 0.6 : 1,
        bgcolor: isSelected ? 'action.selected' : undefined,
        '&:hover': { bgcolor: 'action.hover' },
      }}
    >
      <PackArt art={art} sx={{ width: 44 }} />
      <span>{title}</span>
      {!isCompact && <span>{kind}</span>}
      {count(tags)}
      {count(items)}
      {!isCompact && <span title={flags.join(', ')}>{flags.join(' · ')}</span>}
    </ButtonBase>
  )
}

interface TableProps {
  packs: SitePack[]
  draft: SiteCuration
  selectedKey: string | null
  isCompact: boolean
  onSelect: (key: string) => void
}
function PackTable({ packs, draft, selectedKey, isCompact, onSelect }: TableProps) {
  const body = useRef<HTMLElement>(null)
  // eslint-disable-next-line react-hooks/incompatible-library
  const rows = useVirtualizer({
    count: packs.length,
    getScrollElement: () => body.current,
    estimateSize: () => rowHeightPx,
    overscan: 8,
  })
  const headings = isCompact ? ['Art', 'Title', 'Tags', 'Items'] : ['Art', 'Title', 'Kind', 'Tags', 'Items', 'Flags']
  return (
    <Box ref={body} role="group" aria-label="Packs" sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
      <Box
        sx={{
          ...cells(isCompact),
          position: 'sticky',
          top: 0,
          zIndex: 1,
          py: 0.5,
          color: 'text.secondary',
          bgcolor: 'background.paper',
        }}
      >
        {headings.map((heading) => (
          <span key={heading}>{heading}</span>
        ))}
      </Box>
      <Box sx={{ position: 'relative', height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => {
          const [pack, key] = [packs[index]!, packKeyOf(packs[index]!)]
          return (
            <PackRow
              key={key}
              pack={pack}
              override={overrideOf(draft, pack)}
              top={start}
              isSelected={key === selectedKey}
              isCompact={isCompact}
              onSelect={() => onSelect(key)}
            />
          )
        })}
      </Box>
      {!packs.length && <Note>No packs match these filters.</Note>}
    </Box>
  )
}

export function PackDetailsPane({ draft, siteData: { packs } }: Loaded) {
  const [text, setText] = useState('')
  const [flags, setFlags] = useState<PackFlag[]>([])
  const [selectedKey, select] = useState<string | null>(null)
  const [pane, width] = useElementWidth()
  const isWide = width >= wideFromPx
  const pack = packs.find((one) => packKeyOf(one) === selectedKey)
  const shown = filterPackRows(packs, draft, { text, flags })
  const flip = (flag: PackFlag) =>
    setFlags(flags.includes(flag) ? flags.filter((other) => other !== flag) : [...flags, flag])
  return (
    <Box ref={pane} sx={{ display: 'flex', height: '100%' }}>
      <Box
        sx={{
          flex: 55,
          minWidth: 0,
          display: pack && !isWide ? 'none' : 'flex',
          flexDirection: 'column',
          gap: 1.25,
          p: 2,
          pb: 0,
        }}
      >
        <Heading>{`Pack details · ${shown.length} of ${packs.length}`}</Heading>
        <TextField
          placeholder="Search packs by title, kind or tag…"
          value={text}
          onChange={({ target }) => setText(target.value)}
          slotProps={{ htmlInput: { 'aria-label': 'Search packs' } }}
        />
        <Box sx={{ ...line, flexWrap: 'wrap', gap: 0.5 }}>
          {(Object.keys(packFilters) as PackFlag[]).map((flag) => (
            <Chip
              key={flag}
              size="small"
              label={packFilters[flag].label}
              color={flags.includes(flag) ? 'primary' : 'default'}
              aria-pressed={flags.includes(flag)}
              onClick={() => flip(flag)}
            />
          ))}
        </Box>
        <PackTable packs={shown} draft={draft} selectedKey={selectedKey} isCompact={Boolean(pack)} onSelect={select} />
      </Box>
      {pack && (
        <Box sx={{ flex: 45, minWidth: 0, borderLeft: isWide ? '1px solid var(--border-default)' : 0 }}>
          <PackOverrideEditor
            key={selectedKey}
            pack={pack}
            packs={packs}
            override={overrideOf(draft, pack)}
            onBack={isWide ? null : () => select(null)}
          />
        </Box>
      )}
    </Box>
  )
}
