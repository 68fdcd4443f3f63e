import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Chip from '@mui/material/Chip'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { packFileAddress } from '../../services/packs/packAddresses.ts'
import { fetchPackJson, previewPath, type DownloadListing, type PackPreviews } from '../../services/packs/remotePack.ts'
import { CatalogFailure } from './CatalogHome.tsx'
import { Nothing } from './listPages.tsx'
import { PackActions } from './PackActions.tsx'
import { Cover, FavouriteButton } from './PackCard.tsx'
import { PackFiles } from './PackFiles.tsx'

interface Preview {
  small: string | undefined
  large: string | undefined
  video?: string | undefined
}

/** Straight from the network: looking at a pack leaves nothing on the disk. */
function usePackJson<Content>(slug: string, relPath: string): Content | null {
  const [content, setContent] = useState<Content | null>(null)
  useEffect(() => {
    const leaving = new AbortController()
    fetchPackJson<Content>(slug, relPath, leaving.signal).then(setContent, () => {})
    return () => leaving.abort()
  }, [slug, relPath])
  return content
}

function listPreviews(slug: string, previews: PackPreviews | null): Preview[] {
  const at = (name: string | undefined) => name && packFileAddress(slug, previewPath(name))
  const slides = Object.values(previews?.formats ?? {})[0]?.slides ?? []
  return [
    ...slides.map(({ title, hero }) => ({ small: at(title ?? hero), large: at(hero ?? title) })),
    ...(previews?.thumbs ?? []).map((thumb, index) => ({
      small: at(thumb),
      large: at(thumb),
      video: at(previews?.videos?.[index]),
    })),
  ]
}

const frame = {
  position: 'relative',
  aspectRatio: '16 / 9',
  overflow: 'hidden',
  borderRadius: 'var(--radius-lg)',
  bgcolor: '#000',
}

function Gallery({ pack }: { pack: CatalogPack }) {
  const previews = listPreviews(pack.slug, usePackJson<PackPreviews>(pack.slug, 'previews/manifest.json'))
  const [chosen, setChosen] = useState(0)
  const { large = pack.thumbnailUrl, video } = previews[chosen] ?? {}
  return (
    <Box sx={{ minWidth: 0 }}>
      <Box sx={frame}>
        <Cover src={large} isEager fit="contain" />
        {video && (
          <Box
            key={video}
            component="video"
            src={video}
            autoPlay
            loop
            muted
            sx={{ position: 'absolute', width: '100%', height: '100%' }}
          />
        )}
      </Box>
      <Box
        role="group"
        aria-label="Previews"
        sx={{ display: previews.length > 1 ? 'flex' : 'none', gap: 1, mt: 1, p: 0.5, mx: -0.5, overflowX: 'auto' }}
      >
        {previews.map(({ small }, index) => (
          <ButtonBase
            key={index}
            aria-label={`Preview ${index + 1}`}
            aria-pressed={index === chosen}
            onClick={() => setChosen(index)}
            sx={{
              ...frame,
              flex: '0 0 112px',
              borderRadius: 'var(--radius-sm)',
              '&[aria-pressed=true], &:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
            }}
          >
            <Cover src={small} fit="contain" />
          </ButtonBase>
        ))}
      </Box>
    </Box>
  )
}

function Facts({ pack }: { pack: CatalogPack }) {
  const listing = usePackJson<DownloadListing>(pack.slug, 'downloads.json')
  const changedAt = Date.parse(pack.updatedAt || pack.publishedAt || '')
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', alignContent: 'start', gap: 1.5 }}>
      <Box sx={{ display: 'flex', alignItems: 'start', gap: 1 }}>
        <Typography variant="h1" component="h2" sx={{ flex: 1, overflowWrap: 'anywhere' }}>
          {pack.name}
        </Typography>
        <FavouriteButton slug={pack.slug} />
      </Box>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 0.75 }}>
        {pack.contentHints.map((hint) => (
          <Chip key={hint} size="small" label={hint} sx={{ textTransform: 'capitalize' }} />
        ))}
        {changedAt > 0 && (
          <Typography
            variant="body2"
            sx={{ color: 'text.secondary' }}
          >{`Updated ${new Date(changedAt).toLocaleDateString()}`}</Typography>
        )}
      </Box>
      {pack.description && <Typography sx={{ color: 'text.secondary' }}>{pack.description}</Typography>}
      <PackActions pack={pack} bundles={listing?.bundles ?? {}} />
    </Box>
  )
}

export function PackPage({ slug }: { slug: string }) {
  const pack = useEditorStore((state) => state.catalogPacks.find((one) => one.slug === slug))
  const isLoading = useEditorStore((state) => state.catalogLoading)
  const error = useEditorStore((state) => state.catalogError)
  if (!pack && isLoading) return <CircularProgress aria-label="Loading the pack" sx={{ mx: 'auto', mt: 8 }} />
  if (!pack)
    return error ? (
      <CatalogFailure error={error} />
    ) : (
      <Nothing>{`Pack "${slug}" is no longer available on Vantry.`}</Nothing>
    )
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, min(860px, 112vh)) minmax(300px, 1fr)', gap: 3 }}>
        <Gallery pack={pack} />
        <Facts pack={pack} />
      </Box>
      <PackFiles slug={slug} />
    </>
  )
}
