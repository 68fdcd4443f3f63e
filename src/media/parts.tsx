import Search from '@mui/icons-material/Search'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import InputBase from '@mui/material/InputBase'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { foldForSearch } from '../services/projectFolder/library/songTitles.ts'

export const focusRing = { '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 } }
export const cover = { position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'cover' } as const

export const matches = (name: string, query: string): boolean =>
  foldForSearch(name).includes(foldForSearch(query.trim()))

/** A word or two on top of a picture. */
export const Mark = ({ children, sx }: { children: ReactNode; sx: object }) => (
  <Box
    component="span"
    sx={{
      position: 'absolute',
      display: 'flex',
      alignItems: 'center',
      gap: 0.5,
      px: 0.75,
      fontSize: 'var(--font-size-xs)',
      lineHeight: '18px',
      whiteSpace: 'nowrap',
      color: '#fff',
      bgcolor: 'rgba(0, 0, 0, 0.7)',
      borderRadius: 'var(--radius-sm)',
      pointerEvents: 'none',
      ...sx,
    }}
  >
    {children}
  </Box>
)

/** Fills its place; one that can't be loaded leaves it to `instead`. */
export function Picture({ url, instead }: { url: string | null | undefined; instead?: ReactNode }) {
  const [failed, setFailed] = useState<string | null>(null)
  if (!url || failed === url)
    return <Box sx={{ ...cover, display: 'grid', placeItems: 'center', color: 'text.disabled' }}>{instead}</Box>
  return (
    <img
      src={url}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      style={cover}
      onError={() => setFailed(url)}
    />
  )
}

export const EmptyNote = ({ title, children }: { title: string; children?: ReactNode }) => (
  <Box sx={{ py: 3, px: 1, textAlign: 'center' }}>
    <Typography sx={{ fontWeight: 600 }}>{title}</Typography>
    <Typography variant="body2" component="div" color="text.secondary" sx={{ mt: 0.5 }}>
      {children}
    </Typography>
  </Box>
)

export const SearchField = ({
  label,
  value,
  onChange,
}: {
  label: string
  value: string
  onChange: (text: string) => void
}) => (
  <InputBase
    value={value}
    placeholder={label}
    onChange={({ target }) => onChange(target.value)}
    startAdornment={<Search sx={{ mr: 0.75, fontSize: 18, color: 'text.secondary' }} />}
    inputProps={{ 'aria-label': label, type: 'search' }}
    sx={{
      flex: 1,
      minWidth: 0,
      px: 1,
      fontSize: 'var(--font-size-md)',
      bgcolor: 'var(--bg-elevated)',
      border: '1px solid var(--border-default)',
      borderRadius: 'var(--radius-md)',
      '&:focus-within': { borderColor: 'var(--accent-main)' },
    }}
  />
)

const pageLength = 120
interface GridProps<Item> {
  items: readonly Item[]
  leastWidth?: number
  children: (item: Item) => ReactNode
}
/** A folder can hold thousands: more are shown on request. */
export function Grid<Item>({ items, leastWidth = 112, children }: GridProps<Item>) {
  const [length, setLength] = useState(pageLength)
  return (
    <>
      <Box
        sx={{
          display: 'grid',
          gap: leastWidth > 150 ? 1.5 : 1,
          gridTemplateColumns: `repeat(auto-fill, minmax(${leastWidth}px, 1fr))`,
        }}
      >
        {items.slice(0, length).map((item) => children(item))}
      </Box>
      {items.length > length && (
        <Button fullWidth size="small" sx={{ mt: 1 }} onClick={() => setLength(length + pageLength)}>
          Show more ({items.length - length})
        </Button>
      )}
    </>
  )
}
