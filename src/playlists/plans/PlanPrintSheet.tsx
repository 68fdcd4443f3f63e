import Box from '@mui/material/Box'
import type { PlanDetails, PlanItem } from '../../services/planningCenter/index.ts'
import type { PlanChange } from '../../services/playlists/plans/planLooks.ts'
import { formatLength, serviceStartOf } from '../../services/playlists/times.ts'

const sheetLook = {
  p: 4,
  color: '#1a1a1a',
  bgcolor: '#ffffff',
  borderRadius: '2px',
  '& h1': { m: 0, fontSize: 20, textAlign: 'center', '@media print': { fontSize: 26 } },
  '& hr': { width: 64, my: 1, border: 0, borderTop: '1px dashed #888888' },
  '& table': { width: '100%', mt: 2.5, borderCollapse: 'collapse' },
  '& th, & td': { px: 1, py: 0.75, textAlign: 'left', verticalAlign: 'top', whiteSpace: 'pre-line' },
  '& thead th': { fontSize: 11, verticalAlign: 'bottom', color: '#555555' },
  '& tbody tr': { borderTop: '1px solid #dddddd', breakInside: 'avoid' },
  '& tbody th': { bgcolor: '#e6e6e6', printColorAdjust: 'exact' },
  '& tfoot': { display: 'table-row-group', fontWeight: 700, borderTop: '3px solid #1a1a1a' },
  '& small': { display: 'block', fontSize: 12, color: '#555555' },
  '& mark': { ml: 1, px: 0.75, fontSize: 11, borderRadius: 1, bgcolor: '#ffe9b3', displayPrint: 'none' },
  // Without it a second page begins at the edge of the paper, where printers don't reach.
  '@media print': { p: '12mm', boxDecorationBreak: 'clone', '&, & *': { color: '#000000 !important' } },
}

const byLineOf = ({ song, keyName, leader }: PlanItem) =>
  [song?.author, keyName && `Key ${keyName}`, leader && `Led by ${leader.name}`].filter(Boolean).join(' · ')
const linesOf = ({ description = '' }: PlanItem) => description.split('\n').filter((line) => line.trim())
const notesIn = ({ itemNotes = [] }: PlanItem, category: string) =>
  itemNotes.flatMap((note) => (note.category === category ? note.content : [])).join('\n')

function ItemRow({ item, categories, change }: { item: PlanItem; categories: string[]; change?: PlanChange }) {
  const mark = change && <mark>{change.kind === 'added' ? 'New' : `Changed: ${change.changedFields?.join(', ')}`}</mark>
  const isSong = item.itemType === 'song'
  if (item.itemType === 'header')
    return (
      <tr>
        <th colSpan={categories.length + 2}>
          {item.title}
          {mark}
        </th>
      </tr>
    )
  return (
    <tr>
      <td>{item.length ? formatLength(item.length) : ''}</td>
      <td>
        <Box component="span" sx={isSong ? { fontStyle: 'italic', color: '#1769c2' } : { fontWeight: 600 }}>
          {item.title}
        </Box>
        {mark}
        <small>{isSong ? byLineOf(item) : linesOf(item).join('\n')}</small>
      </td>
      {categories.map((category) => (
        <td key={category}>{notesIn(item, category)}</td>
      ))}
    </tr>
  )
}

/** A plan as an order of service on paper. */
export function PlanPrintSheet({ details: { plan, items }, changes }: { details: PlanDetails; changes: PlanChange[] }) {
  const categories = [...new Set(items.flatMap(({ itemNotes = [] }) => itemNotes.map(({ category }) => category)))]
  return (
    <Box component="article" sx={sheetLook}>
      <h1>{plan.title || plan.serviceTypeName || plan.seriesTitle || 'Order of Service'}</h1>
      <hr />
      <Box sx={{ textAlign: 'center' }}>
        {[plan.dates, serviceStartOf(plan.serviceStartsAt)].filter(Boolean).join(' · ')}
      </Box>
      <table>
        <thead>
          <tr>
            <th style={{ width: 72 }}>Length in mins</th>
            <th aria-label="Title" />
            {categories.map((category) => (
              <th key={category} style={{ width: categories.length > 2 ? 110 : 170 }}>
                {category}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {items.map((item) => (
            <ItemRow
              key={item.id}
              {...{ item, categories }}
              change={changes.find(({ pcoItemId }) => pcoItemId === item.id)}
            />
          ))}
        </tbody>
        <tfoot>
          <tr>
            <td>{formatLength(items.reduce((sum, { length }) => sum + (length ?? 0), 0))}</td>
            <td colSpan={categories.length + 1}>Total</td>
          </tr>
        </tfoot>
      </table>
    </Box>
  )
}
