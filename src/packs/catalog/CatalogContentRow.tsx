import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import Skeleton from '@mui/material/Skeleton'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type ReactNode, type Ref } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import type { CatalogShelf } from '../../services/packs/catalogQuery.ts'
import type { PackCategory } from '../../services/packs/contentSiteLists.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { loadPackTileBundle, type SiteManifest } from '../../services/site/siteManifest.ts'
import { switchableFormats, type TileBundle } from '../../services/site/tileBundle.ts'
import { PackCard } from './PackCard.tsx'

const placeholders = [0, 1, 2, 3, 4, 5].map((key) => (
  <li key={key}>
    <Skeleton variant="rounded" animation={false} sx={{ height: 'auto', aspectRatio: '16 / 9' }} />
  </li>
))

interface RowProps {
  title: string
  actions?: ReactNode
  children: ReactNode
  ref?: Ref<HTMLElement>
}
const Row = ({ title, actions, children, ref }: RowProps) => (
  <Box ref={ref} component="section" aria-label={title}>
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minHeight: 32, mb: 0.5 }}>
      <Typography variant="h4" component="h2" sx={{ mr: 'auto' }}>
        {title}
      </Typography>
      {actions}
    </Box>
    <Box
      component="ul"
      sx={{
        display: 'grid',
        gridAutoFlow: 'column',
        gridAutoColumns: 248,
        alignItems: 'start',
        gap: 2,
        m: -0.5,
        mt: 0,
        p: 0.5,
        listStyle: 'none',
        overflowX: 'auto',
      }}
    >
      {children}
    </Box>
  </Box>
)
export const PlaceholderRow = ({ title }: { title: string }) => <Row title={title}>{placeholders}</Row>

/** Once near the visible part of the page, it stays so. */
function useIsNear(element: HTMLElement | null): boolean {
  const [isNear, setNear] = useState(false)
  useEffect(() => {
    if (!element || isNear) return
    const observer = new IntersectionObserver((seen) => setNear(seen.some((one) => one.isIntersecting)), {
      rootMargin: '200px',
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [element, isNear])
  return isNear
}

function useTileBundles(packs: CatalogPack[], site: SiteManifest | null) {
  const [bundles, setBundles] = useState<(TileBundle | null)[]>([])
  useEffect(() => {
    if (!site) return
    let isWanted = true
    void Promise.all(packs.map(({ slug }) => loadPackTileBundle(site, slug))).then((all) => isWanted && setBundles(all))
    return () => {
      isWanted = false
      setBundles([])
    }
  }, [packs, site])
  return bundles
}

interface Props {
  shelf: CatalogShelf
  site: SiteManifest | null
  category: PackCategory | undefined
  /** How many packs a publish of the website has just put up. */
  publishedCount?: number | null
}
export function CatalogContentRow({ shelf, site, category, publishedCount }: Props) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  const isNear = useIsNear(element)
  const bundles = useTileBundles(shelf.packs, isNear ? site : null)
  const [wanted, setWanted] = useState<string>()
  const formats = [...new Set(bundles.flatMap((bundle) => (bundle ? switchableFormats(bundle) : [])))]
  const formatId = formats.find((id) => id === wanted) ?? formats[0]
  const seeAll = ({ id, slug }: PackCategory) =>
    useEditorStore.getState().navigateTo({ screen: 'category', categoryId: id, categorySlug: slug })
  const actions = (
    <>
      {publishedCount != null && (
        <Typography
          role="status"
          variant="caption"
          color="success"
        >{`Published · ${publishedCount} pack${publishedCount === 1 ? '' : 's'} · just now`}</Typography>
      )}
      {formats.length > 1 && (
        <Box role="group" aria-label="Format" sx={{ display: 'flex', gap: 0.5 }}>
          {formats.map((id) => (
            <Chip
              key={id}
              size="small"
              label={getCanvasFormat(id)?.label ?? id}
              color={id === formatId ? 'primary' : 'default'}
              aria-pressed={id === formatId}
              onClick={() => setWanted(id)}
            />
          ))}
        </Box>
      )}
      {category && (
        <Button size="small" onClick={() => seeAll(category)}>
          See all →
        </Button>
      )}
    </>
  )
  return (
    <Row ref={setElement} title={category?.name ?? shelf.title} actions={actions}>
      {isNear
        ? shelf.packs.map((pack, index) => (
            <PackCard key={pack.slug} pack={pack} bundle={bundles[index]} formatId={formatId} />
          ))
        : placeholders}
    </Row>
  )
}
