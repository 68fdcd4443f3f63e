import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import { creditDetail, creditKindLabel, type Credit } from '../../content/credits.ts'

const small = { fontSize: 'var(--font-size-xs)', color: 'text.secondary' }

function CreditBlock({ credit }: { credit: Credit }) {
  const { kind, required, title, holder, notice } = credit
  const detail = creditDetail(credit)
  return (
    <Box component="li" sx={{ fontSize: 'var(--font-size-sm)', overflowWrap: 'anywhere' }}>
      <Box sx={{ ...small, display: 'flex', alignItems: 'center', gap: 1, fontWeight: 700, mb: 0.25 }}>
        <span style={{ textTransform: 'uppercase' }}>{creditKindLabel(kind)}</span>
        {required && <Chip size="small" label="Required" sx={{ height: 18, fontSize: 'inherit' }} />}
      </Box>
      {title && <Box sx={{ fontWeight: 600 }}>{title}</Box>}
      <div>{holder}</div>
      {detail && <Box sx={small}>{detail}</Box>}
      {notice && notice !== holder && <Box sx={small}>{notice}</Box>}
    </Box>
  )
}

interface Props {
  credits: readonly Credit[]
  emptyText?: string
}
export function CreditsList({ credits, emptyText = 'Not known for this slide.' }: Props) {
  if (!credits.length) return <Box sx={{ ...small, color: 'text.disabled' }}>{emptyText}</Box>
  return (
    <Box component="ul" sx={{ display: 'grid', gap: 1.5, m: 0, p: 0, listStyle: 'none', userSelect: 'text' }}>
      {credits.map((credit) => (
        <CreditBlock key={JSON.stringify(credit)} credit={credit} />
      ))}
    </Box>
  )
}
