import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState, type SubmitEvent } from 'react'
import { contentSiteBase } from '../../services/app/makerServices.ts'
import { addPage, removePage, updatePage } from '../curation/curationEdits.ts'
import { renderPageBody } from '../curation/pageMarkup.ts'
import type { CurationPage } from '../curation/records.ts'
import { edit } from '../curation/useWebsiteStore.ts'
import { column, Heading, Note, RenderedHtml, scrolling, type Loaded } from './paneParts.tsx'
import { ListEntry } from './SectionsPane.tsx'

function NewPageForm({ draft, siteData, onAdded }: Loaded & { onAdded: (slug: string) => void }) {
  const [title, setTitle] = useState('')
  const [slug, setSlug] = useState('')
  const [problem, setProblem] = useState('')
  const add = (event: SubmitEvent) => {
    event.preventDefault()
    const added = addPage(
      draft,
      { slug, title },
      siteData.pages.map((page) => page.slug),
    )
    if ('problem' in added) return setProblem(added.problem)
    edit(() => added.curation)
    onAdded(slug.trim())
  }
  return (
    <Box component="form" onSubmit={add} sx={{ ...column, gap: 1.5, maxWidth: 440 }}>
      <TextField autoFocus label="Title" value={title} onChange={({ target }) => setTitle(target.value)} />
      <TextField
        label="Address (slug)"
        placeholder="my-page"
        value={slug}
        error={Boolean(problem)}
        helperText={problem || `${new URL(contentSiteBase()).host}/${slug.trim() || 'my-page'}/`}
        onChange={({ target }) => (setSlug(target.value), setProblem(''))}
      />
      <Button type="submit" variant="contained" sx={{ justifySelf: 'start' }}>
        Add page
      </Button>
    </Box>
  )
}

function PageDetails({ page: { slug, title, body } }: { page: CurationPage }) {
  const change = (changes: Partial<CurationPage>) => edit((curation) => updatePage(curation, slug, changes))
  return (
    <>
      <Heading>{`${title} details`}</Heading>
      <TextField label="Title" value={title} onChange={({ target }) => change({ title: target.value })} />
      <TextField
        multiline
        rows={12}
        label="Body (Markdown)"
        value={body}
        helperText="Headings with #, lists with -, links as [text](/path), **bold**, *italic*."
        onChange={({ target }) => change({ body: target.value })}
        sx={{ mt: 0.5 }}
      />
      <Heading>Preview</Heading>
      <RenderedHtml html={renderPageBody(body)} />
    </>
  )
}

export function PagesPane({ draft, siteData }: Loaded) {
  const [selected, select] = useState<string | null>(null)
  const [isAdding, setAdding] = useState(false)
  const page = draft.pages.find(({ slug }) => slug === selected)
  return (
    <Box sx={scrolling}>
      <Heading adds="Page" onAdd={() => setAdding(!isAdding)}>
        Pages
      </Heading>
      {isAdding && (
        <NewPageForm draft={draft} siteData={siteData} onAdded={(slug) => (select(slug), setAdding(false))} />
      )}
      <div>
        {draft.pages.map(({ slug, title }) => (
          <ListEntry
            key={slug}
            name={title}
            isSelected={slug === selected}
            onSelect={() => select(slug)}
          >{`/${slug}/`}</ListEntry>
        ))}
        {!draft.pages.length && <Note>No pages yet. Add one with + Page.</Note>}
      </div>
      {page && <PageDetails page={page} />}
      {page && !siteData.pages.some(({ slug }) => slug === selected) && (
        <Button
          size="small"
          color="error"
          sx={{ justifySelf: 'start' }}
          onClick={() => (edit((curation) => removePage(curation, page.slug)), select(null))}
        >
          Remove page
        </Button>
      )}
    </Box>
  )
}
