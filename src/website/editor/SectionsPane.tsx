import Close from '@mui/icons-material/Close'
import Alert from '@mui/material/Alert'
import AlertTitle from '@mui/material/AlertTitle'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { Caption } from '../../ui/fields/fieldLayout.tsx'
import { RowGrip } from '../../ui/fields/RowGrip.tsx'
import type { RowDrag } from '../../ui/fields/useListDrag.ts'
import {
  addRow,
  addSection,
  homeScope,
  moveRow,
  moveSection,
  removeRow,
  removeSection,
  rowsOf,
  updateSection,
  type Changes,
} from '../curation/curationEdits.ts'
import type { CurationSection, SiteCuration } from '../curation/records.ts'
import { edit, select, useWebsiteStore } from '../curation/useWebsiteStore.ts'
import { Heading, line, Note, scrolling, SiteIcon, siteIconNames, useListReorder, type Loaded } from './paneParts.tsx'

interface EntryProps {
  name: string
  icon?: string
  drag?: RowDrag
  isSelected: boolean
  onSelect: () => void
  /** At its end. */
  children: ReactNode
}
export const ListEntry = ({ name, icon, drag, isSelected, onSelect, children }: EntryProps) => (
  <Box
    {...drag?.marks}
    sx={{
      ...line,
      gap: 0.5,
      pr: 1,
      height: 30,
      borderRadius: 'var(--radius-md)',
      color: 'text.secondary',
      bgcolor: isSelected || drag?.isDragged ? 'action.selected' : undefined,
    }}
  >
    <Box sx={{ width: 20, flex: 'none', display: 'flex' }}>{drag && <RowGrip drag={drag} name={name} />}</Box>
    <ButtonBase
      focusRipple
      aria-current={isSelected}
      onClick={onSelect}
      sx={{ ...line, flex: 1, height: '100%', justifyContent: 'start', color: 'text.primary' }}
    >
      {icon && <SiteIcon name={icon} />}
      <Typography noWrap variant="body2" component="span">
        {name}
      </Typography>
    </ButtonBase>
    {children}
  </Box>
)

function SectionList({ draft, scope }: { draft: SiteCuration; scope: string }) {
  const dragOf = useListReorder(
    draft.sections.map(({ id }) => id),
    (from, to) => edit((curation) => moveSection(curation, from, to)),
  )
  const entries = [{ id: homeScope, label: 'Home', icon: 'House', rows: draft.home.rows }, ...draft.sections]
  return (
    <div role="group" aria-label="Sections">
      {entries.map(({ id, label, icon, rows }) => (
        <ListEntry
          key={id}
          name={label}
          icon={icon}
          drag={id === homeScope ? undefined : dragOf(id)}
          isSelected={id === scope}
          onSelect={() => select(id, rows[0]?.id)}
        >
          {rows.length}
        </ListEntry>
      ))}
    </div>
  )
}

function SectionDetails({ section: { id, label, icon, blurb = '' } }: { section: CurationSection }) {
  const change = (changes: Changes<CurationSection>) => edit((curation) => updateSection(curation, id, changes))
  return (
    <>
      <Heading>{`${label} details`}</Heading>
      <CommitTextField label="Name" value={label} onChange={(text) => change({ label: text.trim() || label })} />
      <Caption>Icon</Caption>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.25, mt: -0.75 }}>
        {siteIconNames.map((name) => (
          <IconButton
            key={name}
            title={name}
            aria-label={`Icon ${name}`}
            aria-pressed={name === icon}
            onClick={() => change({ icon: name })}
            sx={{ borderRadius: 1, ...(name === icon && { color: 'primary.main', bgcolor: 'action.selected' }) }}
          >
            <SiteIcon name={name} />
          </IconButton>
        ))}
      </Box>
      <CommitTextField
        multiline
        rows={2}
        label="Blurb"
        value={blurb}
        onChange={(text) => change({ blurb: text.trim() || undefined })}
      />
    </>
  )
}

function RowList({ draft, scope, rowId }: { draft: SiteCuration; scope: string; rowId: string | null }) {
  const rows = rowsOf(draft, scope)
  const dragOf = useListReorder(
    rows.map(({ id }) => id),
    (from, to) => edit((curation) => moveRow(curation, scope, from, to)),
  )
  const remove = (id: string) => {
    edit((curation) => removeRow(curation, scope, id))
    if (id === rowId) select(scope)
  }
  if (!rows.length) return <Note>No rows yet. Add one with + Row.</Note>
  return (
    <div role="group" aria-label="Rows">
      {rows.map(({ id, title }) => (
        <ListEntry
          key={id}
          name={title || id}
          drag={dragOf(id)}
          isSelected={id === rowId}
          onSelect={() => select(scope, id)}
        >
          <IconButton size="small" edge="end" aria-label={`Remove row ${title}`} onClick={() => remove(id)}>
            <Close sx={{ fontSize: 14 }} />
          </IconButton>
        </ListEntry>
      ))}
    </div>
  )
}

export function SectionsPane({ draft }: Loaded) {
  const { scope, rowId } = useWebsiteStore((state) => state.selection)
  const warnings = useWebsiteStore((state) => state.warnings)
  const section = draft.sections.find(({ id }) => id === scope)
  const take = ({ curation, id }: { curation: SiteCuration; id: string }) => (edit(() => curation), id)
  return (
    <Box sx={scrolling}>
      <Heading adds="Section" onAdd={() => select(take(addSection(draft)))}>
        Sections
      </Heading>
      <SectionList draft={draft} scope={scope} />
      {section && <SectionDetails key={scope} section={section} />}
      <Heading
        adds="Row"
        onAdd={() => select(scope, take(addRow(draft, scope)))}
      >{`${section?.label ?? 'Home'} rows`}</Heading>
      <RowList {...{ draft, scope, rowId }} />
      {section && (
        <Button
          size="small"
          color="error"
          sx={{ justifySelf: 'start' }}
          onClick={() => (edit((curation) => removeSection(curation, scope)), select(homeScope))}
        >
          Remove section
        </Button>
      )}
      {warnings.length > 0 && (
        <Alert severity="warning" icon={false}>
          <AlertTitle>Warnings</AlertTitle>
          {warnings.map((warning) => (
            <div key={warning}>{warning}</div>
          ))}
        </Alert>
      )}
    </Box>
  )
}
