import Refresh from '@mui/icons-material/Refresh'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Link from '@mui/material/Link'
import Typography from '@mui/material/Typography'
import { useEffect } from 'react'
import { describeTimeAgo } from '../../projects/cards/projectTexts.ts'
import { loadCatalog, refreshInstalledPacks } from '../../hooks/packs/catalog.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { Cover, PackBadge } from '../../packs/catalog/index.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { focusLook, limitOf, WidgetBody, WidgetNote, type WidgetProps } from './widgetParts.tsx'

const refresh = () => void loadCatalog({ force: true })
const byNewest = (a: CatalogPack, b: CatalogPack) =>
  Date.parse(b.publishedAt ?? '') - Date.parse(a.publishedAt ?? '') || 0
const sourceLabels = { wordpress: 'live', 'cloudfront-snapshot': 'stored copy' }

interface Status {
  isLoading: boolean
  hasFailed: boolean
}
const RefreshButton = ({ isLoading, hasFailed }: Status) => (
  <IconButton
    size="small"
    disabled={isLoading}
    aria-label={hasFailed ? 'Retry refresh' : 'Refresh packs'}
    title={hasFailed ? "Couldn't refresh — click to retry" : 'Refresh'}
    onClick={refresh}
  >
    {isLoading ? (
      <CircularProgress size={16} color="inherit" />
    ) : (
      <Refresh color={hasFailed ? 'warning' : 'inherit'} sx={{ fontSize: 16 }} />
    )}
  </IconButton>
)

function NoPacks({ isLoading, hasFailed }: Status) {
  if (!hasFailed) return <WidgetNote>{isLoading ? 'Loading packs…' : 'No packs available right now.'}</WidgetNote>
  return (
    <WidgetNote>
      <span>
        {"Couldn't load packs — "}
        <Link component="button" onClick={refresh} sx={{ font: 'inherit', verticalAlign: 'baseline' }}>
          Retry
        </Link>
      </span>
    </WidgetNote>
  )
}

function SourceLine() {
  const source = useEditorStore((state) => (state.showDeveloperInfo ? state.catalogSource : null))
  const fetchedAt = useEditorStore((state) => state.catalogFetchedAt)
  if (!source || !fetchedAt) return null
  return (
    <Typography variant="caption" color="textSecondary" sx={{ px: 1 }}>
      {`Catalog: ${sourceLabels[source]} · updated ${describeTimeAgo(fetchedAt)}`}
    </Typography>
  )
}

const PackTile = ({ pack }: { pack: CatalogPack }) => (
  <ButtonBase
    onClick={() => useEditorStore.getState().openHomePackPreview(pack.slug)}
    sx={{
      display: 'block',
      p: 0.5,
      textAlign: 'left',
      borderRadius: 'var(--radius-md)',
      '&:hover': { bgcolor: 'var(--bg-elevated)' },
      ...focusLook,
    }}
  >
    <Box
      sx={{
        position: 'relative',
        aspectRatio: '16 / 9',
        overflow: 'hidden',
        borderRadius: 1,
        bgcolor: 'var(--bg-default)',
      }}
    >
      {pack.thumbnailUrl && <Cover src={pack.thumbnailUrl} />}
      <PackBadge pack={pack} />
    </Box>
    <Typography noWrap sx={{ mt: 0.5 }}>
      {pack.name}
    </Typography>
  </ButtonBase>
)

export function RecentPacksWidget({ config }: WidgetProps) {
  const packs = useEditorStore((state) => state.catalogPacks)
  const isLoading = useEditorStore((state) => state.catalogLoading)
  const hasFailed = useEditorStore((state) => state.catalogError !== null)
  useEffect(() => {
    void loadCatalog()
    refreshInstalledPacks().catch((error: unknown) =>
      console.warn('[RecentPacksWidget] the downloads could not be read', error),
    )
  }, [])
  return (
    <WidgetBody title="Recent Packs" tools={<RefreshButton {...{ isLoading, hasFailed }} />}>
      <SourceLine />
      <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(min(140px, 100%), 1fr))', px: 0.5 }}>
        {packs
          .toSorted(byNewest)
          .slice(0, limitOf(config))
          .map((pack) => (
            <PackTile key={pack.slug} pack={pack} />
          ))}
      </Box>
      {!packs.length && <NoPacks {...{ isLoading, hasFailed }} />}
    </WidgetBody>
  )
}
