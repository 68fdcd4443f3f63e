import CloudOffOutlined from '@mui/icons-material/CloudOffOutlined'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import Typography from '@mui/material/Typography'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { loadCatalog } from '../../hooks/packs/catalog.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { buildCatalogShelves, queryCatalog, type CatalogShelf } from '../../services/packs/catalogQuery.ts'
import { fetchPackCategories, type PackCategory } from '../../services/packs/contentSiteLists.ts'
import {
  fetchSiteManifest,
  heldSiteManifest,
  justPublishedCount,
  subscribeSiteManifest,
  type SiteManifest,
} from '../../services/site/siteManifest.ts'
import { CatalogContentRow, PlaceholderRow } from './CatalogContentRow.tsx'
import { CatalogHeroCarousel } from './CatalogHeroCarousel.tsx'
import { Nothing } from './listPages.tsx'

const retry = () => void loadCatalog({ force: true })

/** As the published site has them; where it says nothing, by the catalogue itself. */
function layOut(packs: CatalogPack[], site: SiteManifest | null, now: number) {
  const named = (slugs: string[] = []) => queryCatalog(packs, { query: 'slugs', slugs }, now) ?? []
  const curated = (site?.rows ?? [])
    .map(({ title, slugs }): CatalogShelf => ({ categoryId: null, title, packs: named(slugs) }))
    .filter((shelf) => shelf.packs.length)
  const featured = named(site?.featured)
  const own = buildCatalogShelves(packs, now)
  const rest = packs.filter((pack) => !own.some((shelf) => shelf.packs.includes(pack)))
  return {
    shelves: curated.length
      ? curated
      : [...own, ...(rest.length ? [{ categoryId: null, title: 'More packs', packs: rest }] : [])],
    heroes: featured.length ? featured : (queryCatalog(packs, { query: 'featured' }, now) ?? []),
  }
}

let knownCategories: PackCategory[] = []
function useCategories(): PackCategory[] {
  const [categories, setCategories] = useState(knownCategories)
  useEffect(() => {
    if (!knownCategories.length) void fetchPackCategories().then((list) => setCategories((knownCategories = list)))
  }, [])
  return categories
}

function SectionTabs({ sections }: { sections: { id: string; label: string }[] }) {
  const go = (id: string) => {
    const state = useEditorStore.getState()
    if (id === 'favourites') state.navigateTo({ screen: 'favourites' })
    if (id === 'account') state.requestOpenAccountMenu()
  }
  const home = sections.find(({ id }) => id !== 'favourites' && id !== 'account')
  return (
    <Tabs aria-label="Sections" value={home?.id ?? false} onChange={(_event, id: string) => go(id)} sx={{ mt: -2 }}>
      {sections.map(({ id, label }) => (
        <Tab key={id} value={id} label={label} sx={{ textTransform: 'none' }} />
      ))}
    </Tabs>
  )
}

export const CatalogFailure = ({ error }: { error: string }) => (
  <Box role="alert" sx={{ display: 'grid', justifyItems: 'center', gap: 1, py: 10, textAlign: 'center' }}>
    <CloudOffOutlined sx={{ fontSize: 40, color: 'text.disabled' }} />
    <Typography variant="h5" component="h2">
      The packs can&apos;t be reached right now
    </Typography>
    <Typography sx={{ color: 'text.secondary' }}>{error}</Typography>
    <Button variant="outlined" onClick={retry} sx={{ mt: 1 }}>
      Retry
    </Button>
  </Box>
)

export function CatalogHome() {
  const packs = useEditorStore((state) => state.catalogPacks)
  const isLoading = useEditorStore((state) => state.catalogLoading)
  const error = useEditorStore((state) => state.catalogError)
  const site = useSyncExternalStore(subscribeSiteManifest, heldSiteManifest)
  const publishedCount = useSyncExternalStore(justPublishedCount.subscribe, justPublishedCount.get)
  const categories = useCategories()
  const [now] = useState(Date.now)
  useEffect(() => {
    void fetchSiteManifest()
    return justPublishedCount.reset
  }, [])
  const { shelves, heroes } = useMemo(() => layOut(packs, site, now), [packs, site, now])
  if (error && !packs.length) return <CatalogFailure error={error} />
  if (isLoading && !packs.length)
    return ['New This Week', 'Sermon Series', 'Worship'].map((title) => <PlaceholderRow key={title} title={title} />)
  const retryButton = (
    <Button color="inherit" size="small" onClick={retry}>
      Retry
    </Button>
  )
  return (
    <>
      {error && <Alert severity="warning" action={retryButton}>{`Couldn't refresh — ${error}`}</Alert>}
      {Boolean(site?.nav?.sections?.length) && <SectionTabs sections={site!.nav!.sections!} />}
      {heroes.length > 0 && <CatalogHeroCarousel packs={heroes} />}
      {shelves.map((shelf, index) => (
        <CatalogContentRow
          key={index}
          shelf={shelf}
          site={site}
          publishedCount={index ? null : publishedCount}
          category={categories.find(({ id }) => id === shelf.categoryId)}
        />
      ))}
      {!shelves.length && <Nothing>No content available.</Nothing>}
    </>
  )
}
