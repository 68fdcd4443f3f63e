import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import type { CatalogFilters } from '../../hooks/editorStore/catalogSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { queryCatalog, type CatalogQuery } from '../../services/packs/catalogQuery.ts'
import { PackCard, useFavourites } from './PackCard.tsx'

const pageSize = 24

export const Nothing = ({ children }: { children: ReactNode }) => (
  <Typography sx={{ py: 8, textAlign: 'center', color: 'text.secondary' }}>{children}</Typography>
)
export const cardGrid = (leastWidth: number) => ({
  display: 'grid',
  gridTemplateColumns: `repeat(auto-fill, minmax(${leastWidth}px, 1fr))`,
  gap: 2,
  m: 0,
  p: 0,
  listStyle: 'none',
})

function usePacks(query: Omit<CatalogQuery, 'kind'>): CatalogPack[] {
  const [now] = useState(Date.now)
  const packs = useEditorStore((state) => state.catalogPacks)
  return queryCatalog(packs, query, now) ?? []
}

const Heading = ({ title, count, children }: { title: string; count: string; children?: ReactNode }) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
    <Typography variant="h2" noWrap>
      {title}
    </Typography>
    <Typography role="status" sx={{ mr: 'auto', flexShrink: 0, color: 'text.secondary' }}>
      {count}
    </Typography>
    {children}
  </Box>
)

function PackGrid({ packs, empty }: { packs: CatalogPack[]; empty: ReactNode }) {
  const [shown, setShown] = useState(pageSize)
  if (!packs.length) return <Nothing>{empty}</Nothing>
  return (
    <>
      <Box component="ul" sx={cardGrid(220)}>
        {packs.slice(0, shown).map((pack) => (
          <PackCard key={pack.slug} pack={pack} />
        ))}
      </Box>
      {packs.length > shown && (
        <Button variant="outlined" onClick={() => setShown(shown + pageSize)} sx={{ justifySelf: 'center' }}>
          Load more
        </Button>
      )}
    </>
  )
}

export function CatalogSearchPage({ text }: { text: string }) {
  const packs = usePacks({ query: 'search', text })
  const empty = (
    <>
      No packs match “<b>{text}</b>”. Try browsing by category.
    </>
  )
  return (
    <>
      <Heading title={`Search: “${text}”`} count={counted(packs.length, 'result')} />
      <PackGrid packs={packs} empty={empty} />
    </>
  )
}

export function CatalogFavouritesPage() {
  const favourites = useFavourites()
  const packs = usePacks({ query: 'all' }).filter(({ slug }) => favourites.includes(slug))
  return (
    <>
      <Heading title="Favourites" count={counted(packs.length, 'pack')} />
      <PackGrid packs={packs} empty="No favourites yet. Tap the heart on a pack to save it here." />
    </>
  )
}

function Filters({ kind, sort }: CatalogFilters) {
  const change = (part: Partial<CatalogFilters>) => useEditorStore.getState().setCatalogFilters({ kind, sort, ...part })
  return (
    <>
      <ToggleButtonGroup
        exclusive
        size="small"
        aria-label="Kind"
        value={kind}
        onChange={(_event, next: CatalogFilters['kind'] | null) => next && change({ kind: next })}
      >
        {['All', 'Graphics', 'Motions'].map((label) => (
          <ToggleButton key={label} value={label.toLowerCase()} sx={{ px: 1.5, textTransform: 'none' }}>
            {label}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
      <TextField
        select
        label="Sort"
        value={sort}
        onChange={(event) => change({ sort: event.target.value as CatalogFilters['sort'] })}
        sx={{ width: 140 }}
      >
        <MenuItem value="newest">Newest</MenuItem>
        <MenuItem value="alpha">Alphabetical</MenuItem>
      </TextField>
    </>
  )
}

export function CatalogCategoryPage({ categoryId, categorySlug }: { categoryId: number; categorySlug: string }) {
  const { kind, sort } = useEditorStore((state) => state.catalogFilters)
  const packs = usePacks({ query: 'byCategory', categoryId }).filter(
    (pack) => kind === 'all' || pack.contentHints.includes(kind),
  )
  if (sort === 'alpha') packs.sort((a, b) => a.name.localeCompare(b.name))
  const title = categorySlug.replaceAll('-', ' ').replace(/(^| )./g, (start) => start.toUpperCase())
  return (
    <>
      <Typography variant="body2" sx={{ mb: -2, color: 'text.secondary' }}>{`Browse › ${title}`}</Typography>
      <Heading title={title} count={counted(packs.length, 'pack')}>
        <Filters kind={kind} sort={sort} />
      </Heading>
      <PackGrid key={`${kind} ${sort}`} packs={packs} empty="No packs match your filters." />
    </>
  )
}
