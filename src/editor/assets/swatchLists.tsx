import Close from '@mui/icons-material/Close'
import Search from '@mui/icons-material/Search'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import InputBase from '@mui/material/InputBase'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import type { Swatch, SwatchKind } from '../../fills/swatchRef.ts'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { MediaSwatchTile, SwatchTile, tileHandlers, tilePx, type TileActions } from './SwatchTile.tsx'

const kindLabels: Partial<Record<SwatchKind, string>> = {
  color: 'Colors',
  gradient: 'Gradients',
  font: 'Fonts',
  'text-style': 'Text styles',
  'shape-style': 'Shape styles',
  'vector-style': 'Vector styles',
  'image-style': 'Image styles',
  'video-style': 'Video styles',
  component: 'Components',
  media: 'Media',
}
export const listedKinds = Object.entries(kindLabels) as [SwatchKind, string][]

export const GroupHeading = ({ children }: { children: ReactNode }) => (
  <Typography variant="overline" component="h3" color="textSecondary" sx={{ lineHeight: 1.6 }}>
    {children}
  </Typography>
)

interface GridProps extends TileActions {
  swatches: readonly Swatch[]
  emptyHint?: string
  brandId?: string
  selectedId?: string | undefined
}
export function SwatchGrid({ swatches, emptyHint = 'No assets', brandId, selectedId, ...actions }: GridProps) {
  if (!swatches.length) return <Hint>{emptyHint}</Hint>
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: `repeat(auto-fill, ${tilePx}px)`, gap: 1 }}>
      {swatches.map((swatch) => (
        <SwatchTile
          key={swatch.id}
          brandId={brandId}
          selected={swatch.id === selectedId}
          {...tileHandlers(swatch, actions)}
        />
      ))}
    </Box>
  )
}

export function SwatchKindGroups({
  swatches,
  emptyHint,
  title,
  ...actions
}: Omit<GridProps, 'brandId'> & { title?: string }) {
  const sorted = swatches.toSorted(
    (a, b) => Number(b.pinned === true) - Number(a.pinned === true) || a.name.localeCompare(b.name),
  )
  const groups = listedKinds
    .map(([kind, label]) => ({ kind, label, own: sorted.filter((swatch) => swatch.kind === kind) }))
    .filter(({ own }) => own.length)
  if (!groups.length)
    return (
      <div>
        {title && <GroupHeading>{title}</GroupHeading>}
        <Hint>{emptyHint}</Hint>
      </div>
    )
  return groups.map(({ kind, label, own }) => (
    <section key={kind}>
      <GroupHeading>{`${label} · ${own.length}`}</GroupHeading>
      {kind === 'media' ? (
        <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1, alignItems: 'start' }}>
          {own.map((swatch) => (
            <MediaSwatchTile key={swatch.id} {...tileHandlers(swatch, actions)} />
          ))}
        </Box>
      ) : (
        <SwatchGrid swatches={own} {...actions} />
      )}
    </section>
  ))
}

export const StyleSearchField = ({
  value,
  onChange,
  placeholder = 'Search styles',
}: {
  value: string
  onChange: (text: string) => void
  placeholder?: string
}) => (
  <InputBase
    {...{ value, placeholder }}
    onChange={({ target }) => onChange(target.value)}
    inputProps={{ 'aria-label': placeholder }}
    startAdornment={<Search sx={{ fontSize: 16, mr: 0.5, color: 'text.secondary' }} />}
    endAdornment={
      value && (
        <IconButton size="small" aria-label="clear search" onClick={() => onChange('')} sx={{ p: 0.25 }}>
          <Close sx={{ fontSize: 14 }} />
        </IconButton>
      )
    }
    sx={{ flex: 1, px: 1, height: 30, fontSize: 13, border: '1px solid var(--border-default)', borderRadius: 1.5 }}
  />
)
