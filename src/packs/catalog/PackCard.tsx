import CheckCircle from '@mui/icons-material/CheckCircle'
import Favorite from '@mui/icons-material/Favorite'
import FavoriteBorder from '@mui/icons-material/FavoriteBorder'
import Update from '@mui/icons-material/Update'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useSyncExternalStore } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { catalogFavourites, toggleFavourite } from '../../services/packs/favourites.ts'
import { entryOf, hasPackUpdate, isPackInstalled } from '../../services/packs/packRegistry.ts'
import type { TileBundle } from '../../services/site/tileBundle.ts'
import { LayeredTile } from '../../ui/preview/LayeredTile.tsx'

export const showPack = (slug: string): void => useEditorStore.getState().navigateTo({ screen: 'pack', slug })
export const useFavourites = (): readonly string[] =>
  useSyncExternalStore(catalogFavourites.subscribe, catalogFavourites.get)

/** A picture that doesn't come leaves its place empty, not broken. */
export const Cover = ({
  src,
  isEager = false,
  fit = 'cover',
}: {
  src: string | undefined
  isEager?: boolean
  fit?: 'cover' | 'contain'
}) => (
  <img
    key={src}
    src={src || undefined}
    alt=""
    loading={isEager ? 'eager' : 'lazy'}
    onError={(event) => (event.currentTarget.style.visibility = 'hidden')}
    style={{ position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: fit }}
  />
)

export function FavouriteButton({ slug, sx }: { slug: string; sx?: object }) {
  const isFavourite = useFavourites().includes(slug)
  const label = isFavourite ? 'Remove from Favourites' : 'Add to Favourites'
  return (
    <IconButton
      size="small"
      aria-label={label}
      title={label}
      aria-pressed={isFavourite}
      onClick={() => void toggleFavourite(slug)}
      sx={{ ...sx }}
    >
      {isFavourite ? <Favorite fontSize="small" color="error" /> : <FavoriteBorder fontSize="small" />}
    </IconButton>
  )
}

export function PackBadge({ pack }: { pack: CatalogPack }) {
  const entry = useEditorStore((state) => entryOf(state.installedPacks, pack.slug))
  if (!isPackInstalled(entry)) return null
  const look = { size: 'small', sx: { position: 'absolute', top: 6, left: 6, pointerEvents: 'none' } } as const
  return hasPackUpdate(entry, pack) ? (
    <Chip {...look} color="warning" icon={<Update />} label="Update available" />
  ) : (
    <Chip {...look} color="success" icon={<CheckCircle />} label="Installed" />
  )
}

const look = {
  position: 'relative',
  '& .more': { opacity: 0, transition: 'opacity 0.15s' },
  '&:hover .more, &:focus-within .more': { opacity: 1 },
}
const surface = {
  display: 'block',
  width: '100%',
  overflow: 'hidden',
  borderRadius: 'var(--radius-lg)',
  bgcolor: 'var(--bg-elevated)',
  '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 2 },
}
const caption = {
  position: 'absolute',
  inset: 'auto 0 0',
  display: 'flex',
  gap: 1,
  px: 1.25,
  pt: 3,
  pb: 1,
  color: '#fff',
  background: 'linear-gradient(transparent, rgba(0,0,0,0.8))',
}

interface Props {
  pack: CatalogPack
  bundle?: TileBundle | null | undefined
  formatId?: string | undefined
}
export function PackCard({ pack, bundle, formatId }: Props) {
  return (
    <Box component="li" sx={look}>
      <ButtonBase
        aria-label={pack.name}
        onClick={() => showPack(pack.slug)}
        sx={{ ...surface, aspectRatio: bundle ? 'auto' : '16 / 9' }}
      >
        {bundle ? <LayeredTile bundle={bundle} formatId={formatId} /> : <Cover src={pack.thumbnailUrl} />}
        <Box component="span" sx={caption}>
          <Typography variant="subtitle1" component="span" noWrap sx={{ flex: 1, textAlign: 'left' }}>
            {pack.name}
          </Typography>
          <Typography component="span" className="more">
            Preview
          </Typography>
        </Box>
      </ButtonBase>
      <PackBadge pack={pack} />
      <FavouriteButton
        slug={pack.slug}
        sx={{
          position: 'absolute',
          top: 6,
          right: 6,
          color: '#fff',
          bgcolor: 'rgba(0,0,0,0.45)',
          '&:hover': { bgcolor: 'rgba(0,0,0,0.7)' },
        }}
      />
    </Box>
  )
}
