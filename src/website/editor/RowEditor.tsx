import ArrowDownward from '@mui/icons-material/ArrowDownward'
import ArrowUpward from '@mui/icons-material/ArrowUpward'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { counted } from '../../services/app/amountTexts.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { NumberField } from '../../ui/fields/NumberField.tsx'
import { SearchableSelect } from '../../ui/fields/SearchableSelect.tsx'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { merged, moved, rowsOf, updateRow, type Changes } from '../curation/curationEdits.ts'
import type { CurationRow, RowQuery, SitePack } from '../curation/records.ts'
import { previewRowQuery, shownPacks, valueOptions } from '../curation/sitePacks.ts'
import { edit, useWebsiteStore } from '../curation/useWebsiteStore.ts'
import { byLabel, column, Heading, line, Note, PackArt, scrolling, type Loaded } from './paneParts.tsx'

type ValueField = 'tag' | 'category' | 'packKind' | 'format' | 'text' | 'slugs' | 'windowDays'
const queryKinds: { value: string; label: string; field?: ValueField }[] = [
  { value: 'newest', label: 'Newest packs', field: 'windowDays' },
  { value: 'trending', label: 'Trending packs', field: 'windowDays' },
  { value: 'byTag', label: 'Packs with a tag', field: 'tag' },
  { value: 'byCategory', label: 'Packs in a category', field: 'category' },
  { value: 'byKind', label: 'Packs of a kind', field: 'packKind' },
  { value: 'byFormat', label: 'Packs in a format', field: 'format' },
  { value: 'hasMotion', label: 'Packs with motion' },
  { value: 'textContains', label: 'Packs that mention a text', field: 'text' },
  { value: 'slugs', label: 'Hand-picked packs', field: 'slugs' },
  { value: 'all', label: 'All packs' },
]
const pickers = { tag: ['Tag', 'tags'], category: ['Category', 'categories'], packKind: ['Kind', 'kind'] } as const
const formats = segmentsOf({ hd: 'HD', phone: 'Phone', portrait: 'Portrait', broadcast: 'Broadcast' })

function queryOfKind(kind: string, old: RowQuery): RowQuery {
  const { field } = queryKinds.find(({ value }) => value === kind)!
  const carried = field && { [field]: old[field] ?? (field === 'format' ? 'hd' : field === 'slugs' ? [] : undefined) }
  return merged<RowQuery>(
    { kind: 'catalog', query: kind },
    { ...carried, limit: kind === 'slugs' ? undefined : old.limit },
  )
}

function SlugListEditor({
  slugs,
  packs,
  onChange,
}: {
  slugs: readonly string[]
  packs: readonly SitePack[]
  onChange: (slugs: string[]) => void
}) {
  const icon = { fontSize: 16 }
  return (
    <>
      {slugs.map((slug, index) => {
        const title = packs.find((pack) => pack.slug === slug)?.title ?? slug
        return (
          <Box key={slug} sx={{ ...line, gap: 0, my: -0.5 }}>
            <Typography noWrap variant="body2" sx={{ flex: 1 }}>
              {title}
            </Typography>
            <IconButton
              size="small"
              title="Move up"
              disabled={index === 0}
              onClick={() => onChange(moved(slugs, index, index - 1))}
            >
              <ArrowUpward sx={icon} />
            </IconButton>
            <IconButton
              size="small"
              title="Move down"
              disabled={index === slugs.length - 1}
              onClick={() => onChange(moved(slugs, index, index + 1))}
            >
              <ArrowDownward sx={icon} />
            </IconButton>
            <IconButton size="small" aria-label={`Remove ${title}`} onClick={() => onChange(slugs.toSpliced(index, 1))}>
              <Close sx={icon} />
            </IconButton>
          </Box>
        )
      })}
      <SearchableSelect
        ariaLabel="Add a pack"
        placeholder="Search packs…"
        value=""
        renderValue={() => 'Add a pack…'}
        options={packs.map(({ slug, title, kind }) => ({ value: slug, label: title, hint: kind }))}
        filter={byLabel}
        onChange={(slug) => onChange([...new Set([...slugs, slug])])}
      />
    </>
  )
}

interface FieldProps {
  field: ValueField
  query: RowQuery
  packs: readonly SitePack[]
  onChange: (changes: Changes<RowQuery>) => void
}
function QueryValueField({ field, query, packs, onChange }: FieldProps) {
  if (field === 'format')
    return (
      <SegmentedControl
        label="Format"
        value={query.format ?? 'hd'}
        options={formats}
        onChange={(format) => onChange({ format })}
      />
    )
  if (field === 'text')
    return (
      <CommitTextField
        label="Text"
        value={query.text ?? ''}
        onChange={(text) => onChange({ text: text.trim() || undefined })}
      />
    )
  if (field === 'slugs')
    return <SlugListEditor slugs={query.slugs ?? []} packs={packs} onChange={(slugs) => onChange({ slugs })} />
  if (field === 'windowDays') {
    const label = query.query === 'trending' ? 'Window (days, default 14)' : 'Within the last (days, 0 = any)'
    return (
      <NumberField
        label={label}
        min={0}
        value={query.windowDays ?? 0}
        onChange={(days) => onChange({ windowDays: Math.round(days) || undefined })}
      />
    )
  }
  const [label, source] = pickers[field]
  return (
    <SearchableSelect
      label={label}
      value={query[field] ?? ''}
      renderValue={(value) => value || 'Choose…'}
      options={valueOptions(packs, source)}
      filter={byLabel}
      onChange={(value) => onChange({ [field]: value })}
    />
  )
}

function LivePreview({ query, packs }: { query: RowQuery; packs: readonly SitePack[] }) {
  const found = previewRowQuery(query, packs)
  if (found.status === 'decline')
    return (
      <Note>The site can't answer this query with the current data, so it will use this row's default instead.</Note>
    )
  return (
    <>
      <Note>{counted(found.count, 'pack')}</Note>
      <Box role="list" aria-label="Packs of the row" sx={{ display: 'flex', flexWrap: 'wrap', gap: 1.5 }}>
        {found.packs.map(({ slug, title, art }) => (
          <Box key={slug} role="listitem" title={title} sx={{ width: 112 }}>
            <PackArt art={art} sx={{ width: 112 }} />
            <Typography noWrap variant="caption" component="div">
              {title}
            </Typography>
          </Box>
        ))}
      </Box>
    </>
  )
}

function RowFields({
  row,
  packs,
  onChange,
}: {
  row: CurationRow
  packs: readonly SitePack[]
  onChange: (changes: Changes<CurationRow>) => void
}) {
  const { query } = row
  const kindName = query.kind === 'catalog' ? (query.query ?? '') : query.kind
  const kind = query.kind === 'catalog' ? queryKinds.find(({ value }) => value === kindName) : undefined
  const changeQuery = (changes: Changes<RowQuery>) => onChange({ query: merged(query, changes) })
  return (
    <Box sx={{ ...column, maxWidth: 440 }}>
      <CommitTextField
        label="Title"
        value={row.title}
        helperText={`id: ${row.id}`}
        onChange={(title) => onChange({ title })}
      />
      <SearchableSelect
        label="Shows"
        ariaLabel="Query kind"
        value={kindName}
        options={kind ? queryKinds : [...queryKinds, { value: kindName, label: kindName }]}
        renderValue={() => kind?.label ?? `${kindName} (unknown here)`}
        onChange={(chosen) => chosen !== kindName && onChange({ query: queryOfKind(chosen, query) })}
      />
      {kind?.field && <QueryValueField field={kind.field} query={query} packs={packs} onChange={changeQuery} />}
      {kind && kind.field !== 'slugs' && (
        <NumberField
          label="Max packs (0 = all)"
          min={0}
          value={query.limit ?? 0}
          onChange={(limit) => changeQuery({ limit: Math.round(limit) || undefined })}
        />
      )}
      <FormControlLabel
        label="Show the HD · Phone · Portrait · Broadcast switch"
        control={
          <Checkbox
            size="small"
            checked={row.formats === true}
            onChange={({ target }) => onChange({ formats: target.checked || undefined })}
          />
        }
      />
    </Box>
  )
}

export function RowEditor({ draft, siteData }: Loaded) {
  const { scope, rowId } = useWebsiteStore((state) => state.selection)
  const row = rowsOf(draft, scope).find(({ id }) => id === rowId)
  const packs = shownPacks(siteData.packs, draft)
  return (
    <Box sx={scrolling}>
      <Heading>Row editor</Heading>
      {row ? (
        <>
          <RowFields
            key={`${scope} ${row.id}`}
            row={row}
            packs={packs}
            onChange={(changes) => edit((curation) => updateRow(curation, scope, row.id, changes))}
          />
          <Heading>Live preview</Heading>
          <LivePreview query={row.query} packs={packs} />
        </>
      ) : (
        <Note>Pick a row from Sections, or add one.</Note>
      )}
    </Box>
  )
}
