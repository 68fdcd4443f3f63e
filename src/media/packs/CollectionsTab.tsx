import CollectionsOutlined from '@mui/icons-material/CollectionsOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { loadCatalog, refreshInstalledPacks } from '../../hooks/packs/catalog.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isPackInstalled } from '../../services/packs/packRegistry.ts'
import { EmptyNote, focusRing, Grid, Mark, matches, Picture } from '../parts.tsx'
import type { PackName } from './packActions.ts'
import { PackStatus } from './PackStatus.tsx'
import { PackView } from './PackView.tsx'

interface ListedPack extends PackName {
  thumbnailUrl?: string
  contentHints: string[]
}

/** Those that are here come first, and are listed without a connection too. */
function usePacks(): ListedPack[] {
  const catalog = useEditorStore((state) => state.catalogPacks)
  const installed = useEditorStore((state) => state.installedPacks)
  useEffect(() => {
    void loadCatalog()
    refreshInstalledPacks().catch((error: unknown) =>
      console.warn('[CollectionsTab] downloads could not be read', error),
    )
  }, [])
  const here = Object.entries(installed)
    .filter(([, entry]) => isPackInstalled(entry))
    .map(([slug, { name, contentHints }]) => catalog.find((pack) => pack.slug === slug) ?? { slug, name, contentHints })
  return [...here, ...catalog.filter(({ slug }) => !isPackInstalled(installed[slug]))]
}

const PackCard = ({ pack, onOpen }: { pack: ListedPack; onOpen: () => void }) => (
  <Box sx={{ minWidth: 0 }}>
    <ButtonBase
      aria-label={`Open ${pack.name}`}
      onClick={onOpen}
      sx={{
        ...focusRing,
        width: '100%',
        aspectRatio: '16 / 9',
        overflow: 'hidden',
        bgcolor: 'var(--bg-dark)',
        borderRadius: 'var(--radius-md)',
      }}
    >
      <Picture url={pack.thumbnailUrl} instead={<CollectionsOutlined />} />
      {pack.contentHints.includes('designs') && <Mark sx={{ top: 4, left: 4 }}>Designs</Mark>}
    </ButtonBase>
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, height: 26 }}>
      <Typography noWrap variant="body2" title={pack.name} onClick={onOpen} sx={{ flex: 1, cursor: 'pointer' }}>
        {pack.name}
      </Typography>
      <PackStatus pack={pack} />
    </Box>
  </Box>
)

export function CollectionsTab({ query, onQueryUsed }: { query: string; onQueryUsed: () => void }) {
  const packs = usePacks()
  const isLoading = useEditorStore((state) => state.catalogLoading)
  const problem = useEditorStore((state) => state.catalogError)
  const [shown, setShown] = useState<PackName | null>(null)
  const show = (pack: PackName | null) => {
    setShown(pack)
    onQueryUsed()
  }
  if (shown) return <PackView pack={shown} query={query} onBack={() => show(null)} />
  const found = packs.filter(({ name }) => matches(name, query))
  return (
    <>
      <Grid items={found}>{(pack) => <PackCard key={pack.slug} pack={pack} onOpen={() => show(pack)} />}</Grid>
      {isLoading && <CircularProgress aria-label="Loading" size={24} sx={{ mx: 'auto', mt: 3 }} />}
      {!isLoading && !problem && !found.length && <EmptyNote title="No collections found" />}
      {!isLoading && problem && (
        <EmptyNote title="The catalogue can't be reached">
          <Box sx={{ mb: 1 }}>Collections that you have added stay usable.</Box>
          <Button size="small" onClick={() => void loadCatalog({ force: true })}>
            Try again
          </Button>
        </EmptyNote>
      )}
    </>
  )
}
