import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import type { ComponentType, ReactNode } from 'react'
import { builtInIconPack, iconPathData } from '../../layers/icons/icons.ts'
import type { SearchableOption } from '../../ui/fields/SearchableSelect.tsx'
import { useListDrag } from '../../ui/fields/useListDrag.ts'
import type { SiteCuration, SiteData } from '../curation/records.ts'
import { isUsableArt } from '../curation/sitePacks.ts'
import { bootstrap, useWebsiteStore } from '../curation/useWebsiteStore.ts'

export const column = {
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 1fr)',
  alignContent: 'start',
  gap: 1.25,
} as const
export const line = { display: 'flex', alignItems: 'center', gap: 1, minWidth: 0 } as const
export const scrolling = { ...column, height: '100%', p: 2, overflowY: 'auto' } as const

const loadTexts: Record<string, string> = {
  unreachable: "Couldn't reach the site data. Check your connection, then try again.",
  failed: "Couldn't read the site data. Try again, or update Hesk Editor if this keeps happening.",
}
function WebsiteLoadNotice() {
  const problem = loadTexts[useWebsiteStore((state) => state.load)]
  return (
    <Box sx={{ ...scrolling, justifyItems: 'start' }}>
      <Note>{problem ?? 'Loading the site data…'}</Note>
      {problem && (
        <Button size="small" variant="outlined" onClick={() => void bootstrap()}>
          Try again
        </Button>
      )}
    </Box>
  )
}

export interface Loaded {
  draft: SiteCuration
  siteData: SiteData
}
/** A pane that waits for the site data. One that is quiet leaves the telling to its neighbours. */
export function WhenLoaded({ Pane, isQuiet = false }: { Pane: ComponentType<Loaded>; isQuiet?: boolean }) {
  const draft = useWebsiteStore((state) => state.draft)
  const siteData = useWebsiteStore((state) => state.siteData)
  return draft && siteData ? <Pane draft={draft} siteData={siteData} /> : !isQuiet && <WebsiteLoadNotice />
}

export const Note = ({ children }: { children: ReactNode }) => (
  <Typography variant="body2" color="textSecondary">
    {children}
  </Typography>
)

export const Heading = ({ children, adds, onAdd }: { children: ReactNode; adds?: string; onAdd?: () => void }) => (
  <Box sx={{ ...line, minHeight: 28 }}>
    <Typography component="h2" noWrap sx={{ flex: 1, fontSize: 13, fontWeight: 600 }}>
      {children}
    </Typography>
    {adds && (
      <Button size="small" color="inherit" startIcon={<Add />} onClick={onAdd}>
        {adds}
      </Button>
    )}
  </Box>
)

export const siteIconNames =
  'Sparkles Image Film ListMusic BookOpen Church Cross Heart Star Gift Sun Snowflake Users Calendar Megaphone Presentation'.split(
    ' ',
  )

/** The site names its icons as "BookOpen". */
export function SiteIcon({ name }: { name: string }) {
  const drawn = iconPathData(builtInIconPack, name.replace(/(?<=.)[A-Z]/g, '-$&').toLowerCase())
  return (
    <svg
      aria-hidden
      width={16}
      height={16}
      viewBox="0 0 24 24"
      style={{ flex: 'none', fill: 'none', stroke: 'currentColor' }}
    >
      <path
        d={drawn ?? iconPathData(builtInIconPack, 'sparkles')!}
        strokeWidth={2}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}

export const PackArt = ({ art, sx }: { art: string; sx: object }) => (
  <Box
    sx={{
      flex: 'none',
      aspectRatio: '16 / 9',
      overflow: 'hidden',
      borderRadius: 'var(--radius-sm)',
      bgcolor: 'var(--bg-surface)',
      ...sx,
    }}
  >
    {isUsableArt(art) && (
      <img
        key={art}
        src={art}
        alt=""
        loading="lazy"
        onError={(event) => (event.currentTarget.hidden = true)}
        style={{ width: '100%', height: '100%', objectFit: 'cover' }}
      />
    )}
  </Box>
)

const mostOptions = 50
export const byLabel = (options: readonly SearchableOption[], query: string): SearchableOption[] =>
  options.filter(({ label }) => label.toLowerCase().includes(query.trim().toLowerCase())).slice(0, mostOptions)

/** Dragging, for lists whose operations count places. */
export const useListReorder = (ids: readonly string[], move: (from: number, to: number) => void) =>
  useListDrag({ onMove: (moved, target) => move(ids.indexOf(moved), ids.indexOf(target)), onEnd: () => {} })

/** What a page will show. Its links lead nowhere: followed, they would take the editor's window along. */
export const RenderedHtml = ({ html }: { html: string }) => (
  <Box
    onClick={(event) => event.preventDefault()}
    onAuxClick={(event) => event.preventDefault()}
    dangerouslySetInnerHTML={{ __html: html }}
    sx={{
      px: 1.5,
      minHeight: 40,
      border: '1px solid var(--border-default)',
      borderRadius: 'var(--radius-md)',
      overflowWrap: 'anywhere',
      '& a': { color: 'primary.main' },
    }}
  />
)
