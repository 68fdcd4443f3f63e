import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Link from '@mui/material/Link'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type ReactNode } from 'react'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { stockPhotoService, withReferral, type StockPhoto } from '../../services/brands/StockPhotoService.ts'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { AddTile, DropArea, RemovableTile, Thumb, tileGrid, tileHeightPx } from './mediaParts.tsx'
import { importAll, useBusy, withNewMedia, type StepProps } from './step.ts'

const searchDelayMs = 400

function OutsideLink({ address, children }: { address: string; children: ReactNode }) {
  const url = withReferral(address)
  if (!url) return children
  return (
    <Link
      component="button"
      type="button"
      color="inherit"
      sx={{ verticalAlign: 'baseline' }}
      onClick={() => void globalThis.desktopAPI?.openExternal(url)}
    >
      {children}
    </Link>
  )
}

/** Null before a search, "loading" while it runs. */
function useStockSearch(query: string): StockPhoto[] | 'loading' | null {
  const [found, setFound] = useState<StockPhoto[] | 'loading' | null>(null)
  useEffect(() => {
    if (!query) return undefined
    let isLatest = true
    const timer = setTimeout(() => {
      setFound('loading')
      void stockPhotoService.searchUnsplash(query, { perPage: 12 }).then((photos) => isLatest && setFound(photos))
    }, searchDelayMs)
    return () => {
      isLatest = false
      clearTimeout(timer)
    }
  }, [query])
  return query ? found : null
}

export function StockPhotoSearchPanel({ onPick }: { onPick: (photo: StockPhoto) => Promise<void> }) {
  const [text, setText] = useState('')
  const [takenId, setTakenId] = useState<string | null>(null)
  const found = useStockSearch(text.trim())
  const take = (photo: StockPhoto) => {
    setTakenId(photo.id)
    void onPick(photo).finally(() => setTakenId(null))
  }
  return (
    <Box sx={{ display: 'grid', gap: 1 }}>
      <TextField
        autoFocus
        placeholder="Search Unsplash — e.g. worship, community, mountains"
        value={text}
        onChange={({ target }) => setText(target.value)}
        slotProps={{ htmlInput: { 'aria-label': 'Search stock photos' } }}
      />
      {found === 'loading' && <CircularProgress size={22} aria-label="Searching…" sx={{ m: 'auto' }} />}
      {Array.isArray(found) && !found.length && <Hint>No photos found.</Hint>}
      {Array.isArray(found) && (
        <Box sx={tileGrid}>
          {found.map((photo) => (
            <Box key={photo.id} sx={{ minWidth: 0 }}>
              <ButtonBase
                aria-label={`Use photo by ${photo.photographer}`}
                disabled={takenId !== null}
                onClick={() => take(photo)}
                sx={{ display: 'block', width: '100%' }}
              >
                <Thumb
                  src={photo.thumbnailUrl}
                  alt={photo.description || `Photo by ${photo.photographer}`}
                  heightPx={tileHeightPx}
                  fit="cover"
                />
                {takenId === photo.id && (
                  <CircularProgress size={22} sx={{ position: 'absolute', inset: 0, m: 'auto' }} />
                )}
              </ButtonBase>
              <Hint>
                Photo by <OutsideLink address={photo.photographerUrl}>{photo.photographer}</OutsideLink>
              </Hint>
            </Box>
          ))}
        </Box>
      )}
      <Hint>
        Photos from <OutsideLink address="https://unsplash.com/">Unsplash</OutsideLink>
      </Hint>
    </Box>
  )
}

export function BrandPhotosStep({ draft, onChange, importMedia, thumbs }: StepProps) {
  const [isStockOpen, setStockOpen] = useState(false)
  const [isBusy, run] = useBusy()
  const hasStock = stockPhotoService.hasUnsplashKey()
  const add = (files: () => Promise<File[]> | File[]) =>
    run(async () => {
      const photos = await importAll(await files(), importMedia)
      onChange((latest) => ({ ...latest, photos: withNewMedia(latest.photos, photos) }))
    })
  return (
    <>
      <Typography color="textSecondary">
        Your brand photo album — the imagery that feels like you. Drag images here, add them below, or search stock
        photos.
      </Typography>
      <Box sx={{ display: 'flex', gap: 1.5, alignItems: 'center' }}>
        <Button
          variant={isStockOpen ? 'contained' : 'outlined'}
          aria-pressed={isStockOpen}
          disabled={!hasStock}
          onClick={() => setStockOpen(!isStockOpen)}
          sx={{ flex: 'none' }}
        >
          Stock photos
        </Button>
        {!hasStock && <Hint>Unsplash search is not available on this server</Hint>}
      </Box>
      {isStockOpen && (
        <StockPhotoSearchPanel
          onPick={(photo) => add(async () => [await stockPhotoService.downloadImageAsFile(photo)])}
        />
      )}
      <DropArea label="Photo album" onFiles={(files) => void add(() => files)}>
        <Box sx={tileGrid}>
          {draft.photos.map((photo, at) => (
            <RemovableTile
              key={photo.swatchId}
              media={photo}
              src={thumbs[photo.assetHash]}
              fit="cover"
              onRemove={() => onChange({ ...draft, photos: draft.photos.toSpliced(at, 1) })}
            />
          ))}
          <AddTile
            label="Add photos"
            isBusy={isBusy}
            onClick={() => void pickFiles('image/*', { isMultiple: true }).then((files) => add(() => files))}
          />
        </Box>
      </DropArea>
    </>
  )
}
