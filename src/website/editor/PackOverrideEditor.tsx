import ArrowBack from '@mui/icons-material/ArrowBack'
import Close from '@mui/icons-material/Close'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import Chip from '@mui/material/Chip'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import DOMPurify from 'dompurify'
import { useState } from 'react'
import { contentBase } from '../../services/app/makerServices.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { Caption } from '../../ui/fields/fieldLayout.tsx'
import { SearchableSelect } from '../../ui/fields/SearchableSelect.tsx'
import { resetOverrideField, setOverrideField } from '../curation/curationEdits.ts'
import { effectivePack, type PackOverride, type SitePack } from '../curation/records.ts'
import { isUsableArt, valueOptions } from '../curation/sitePacks.ts'
import { edit } from '../curation/useWebsiteStore.ts'
import { byLabel, line, Note, PackArt, RenderedHtml, scrolling } from './paneParts.tsx'

/** Also for the site data's own descriptions: they are shown in a window that can reach the disk. */
const reduceDescription = (html: string) =>
  DOMPurify.sanitize(html, {
    ALLOWED_TAGS: 'p br h1 h2 h3 h4 h5 h6 ul ol li strong b em i a'.split(' '),
    ALLOWED_ATTR: ['href'],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    ALLOWED_URI_REGEXP: /^(https?:|mailto:|\/(?![/\\]))/i,
  })

const OverrideFieldHeader = ({
  label,
  isOverridden,
  onReset,
}: {
  label: string
  isOverridden: boolean
  onReset: () => void
}) => (
  <Box sx={{ ...line, minHeight: 26, mb: -0.75 }}>
    <Caption>{label}</Caption>
    {isOverridden && (
      <>
        <Chip size="small" color="primary" variant="outlined" label="overridden" sx={{ height: 18, fontSize: 11 }} />
        <Button size="small" color="inherit" onClick={onReset} sx={{ ml: 'auto', py: 0 }}>
          Reset to site data
        </Button>
      </>
    )}
  </Box>
)

const TagsField = ({
  tags,
  packs,
  onChange,
}: {
  tags: string[]
  packs: readonly SitePack[]
  onChange: (tags: string[]) => void
}) => (
  <>
    <Box sx={{ ...line, flexWrap: 'wrap', gap: 0.5 }}>
      {tags.map((tag) => (
        <Chip
          key={tag}
          size="small"
          label={tag}
          deleteIcon={<Close role="button" aria-hidden={false} aria-label={`Remove tag ${tag}`} />}
          onDelete={() => onChange(tags.filter((other) => other !== tag))}
        />
      ))}
      {!tags.length && <Note>No tags</Note>}
    </Box>
    <SearchableSelect
      ariaLabel="Add a tag"
      placeholder="Search tags…"
      value=""
      renderValue={() => 'Add a tag…'}
      options={valueOptions(packs, 'tags').filter(({ value }) => !tags.includes(value))}
      filter={byLabel}
      onChange={(tag) => onChange([...tags, tag])}
    />
  </>
)

function ArtField({ art, onChange }: { art: string; onChange: (art: string) => void }) {
  const [isRefused, setRefused] = useState(false)
  const take = (address: string) => {
    setRefused(!isUsableArt(address))
    if (isUsableArt(address)) onChange(new URL(address).href)
  }
  return (
    <>
      <CommitTextField
        label="Art"
        showsLabel={false}
        value={art}
        placeholder={`https://${new URL(contentBase()).host}/…/cover.jpg`}
        onChange={(text) => take(text.trim())}
      />
      {isRefused && <Alert severity="error">Use a full address that starts with https://.</Alert>}
      {isUsableArt(art) && <PackArt art={art} sx={{ maxWidth: 280 }} />}
    </>
  )
}

interface Props {
  pack: SitePack
  override: PackOverride
  packs: readonly SitePack[]
  onBack: (() => void) | null
}
export function PackOverrideEditor({ pack, override, packs, onBack }: Props) {
  const { title, kind, tags, summary, descriptionHtml, art } = effectivePack(pack, override)
  const set =
    <Field extends keyof PackOverride>(field: Field) =>
    (value: PackOverride[Field]) =>
      edit((curation) => setOverrideField(curation, pack, field, value))
  const header = (field: keyof PackOverride, label: string) => (
    <OverrideFieldHeader
      label={label}
      isOverridden={field in override}
      onReset={() => edit((curation) => resetOverrideField(curation, pack, field))}
    />
  )
  return (
    <Box sx={scrolling}>
      <Box sx={line}>
        {onBack && (
          <IconButton size="small" edge="start" aria-label="Back to all packs" onClick={onBack}>
            <ArrowBack fontSize="small" />
          </IconButton>
        )}
        <Typography noWrap component="h2" sx={{ fontWeight: 600 }}>
          {title}
        </Typography>
      </Box>
      {header('kind', 'Kind')}
      <SearchableSelect
        ariaLabel="Kind"
        placeholder="Search kinds…"
        value={kind}
        renderValue={() => kind || 'Choose a kind'}
        options={valueOptions(packs, 'kind')}
        filter={byLabel}
        onChange={set('kind')}
      />
      {header('tags', 'Tags')}
      <TagsField tags={tags} packs={packs} onChange={set('tags')} />
      {header('summary', 'Summary')}
      <CommitTextField
        multiline
        rows={2}
        label="Summary"
        showsLabel={false}
        value={summary}
        onChange={set('summary')}
      />
      {header('descriptionHtml', 'Description')}
      <CommitTextField
        multiline
        rows={5}
        label="Description"
        showsLabel={false}
        value={descriptionHtml}
        helperText="Paragraphs, headings, lists, bold, italic and links. Anything else is removed when you leave the field."
        onChange={(html) => set('descriptionHtml')(reduceDescription(html))}
      />
      {descriptionHtml && <RenderedHtml html={reduceDescription(descriptionHtml)} />}
      {header('art', 'Art')}
      <ArtField key={art} art={art} onChange={set('art')} />
      {header('hidden', 'Hidden')}
      <FormControlLabel
        label="Hide from the site (its page still opens, marked noindex)"
        control={
          <Checkbox
            size="small"
            checked={override.hidden === true}
            onChange={({ target }) => set('hidden')(target.checked)}
          />
        }
      />
    </Box>
  )
}
