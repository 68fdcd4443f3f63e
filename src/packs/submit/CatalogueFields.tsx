import Autocomplete from '@mui/material/Autocomplete'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useEffect, useEffectEvent, useState } from 'react'
import { useAuth } from '../../hooks/useAuth.ts'
import {
  fetchMySubmissions,
  fetchPackCategories,
  fetchPackTags,
  type PackCategory,
  type PackTag,
  type PublishedPack,
} from '../../services/packs/contentSiteLists.ts'
import { SwitchRow } from '../../ui/fields/SharingFields.tsx'
import { filledFrom, type FormProps } from './submitForm.ts'

/** What the catalogue says about the pack. */
export function CatalogueFields({ form, change }: FormProps) {
  const [categories, setCategories] = useState<PackCategory[]>([])
  const [tags, setTags] = useState<PackTag[]>([])
  useEffect(() => {
    void fetchPackCategories().then(setCategories)
    void fetchPackTags().then(setTags)
  }, [])
  const chosen = form.categoryIds
  const toggle = (id: number) =>
    change({ categoryIds: chosen.includes(id) ? chosen.filter((one) => one !== id) : [...chosen, id] })
  return (
    <>
      <TextField
        autoFocus
        label="Title"
        value={form.title}
        onChange={(event) => change({ title: event.target.value })}
      />
      <TextField
        multiline
        rows={2}
        label="Description"
        value={form.description}
        onChange={(event) => change({ description: event.target.value })}
      />
      <Box role="group" aria-label="Categories" sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.75, minHeight: 24 }}>
        {categories.map(({ id, name, description }) => (
          <Chip
            key={id}
            size="small"
            label={name}
            aria-label={name}
            title={description}
            aria-pressed={chosen.includes(id)}
            color={chosen.includes(id) ? 'primary' : 'default'}
            onClick={() => toggle(id)}
          />
        ))}
      </Box>
      <Autocomplete
        multiple
        freeSolo
        autoSelect
        size="small"
        options={tags.map(({ name }) => name)}
        value={form.tags}
        onChange={(_event, next) => change({ tags: next })}
        renderInput={(field) => <TextField {...field} label="Tags" />}
      />
    </>
  )
}

/** Only for somebody who has published before. */
export function UpdateFields({ form, change }: FormProps) {
  const { isAuthenticated } = useAuth()
  const [published, setPublished] = useState<PublishedPack[]>([])
  const take = useEffectEvent((packs: PublishedPack[] | null) => {
    setPublished(packs ?? [])
    const own = packs?.find(({ slug }) => slug === form.packSlug)
    // Not over what the person has chosen meanwhile.
    if (own && form.isUpdate && !form.categoryIds.length && !form.description) change(filledFrom(own))
  })
  useEffect(() => void fetchMySubmissions().then(take), [isAuthenticated])
  const { packSlug = '' } = form
  if (!published.length && !packSlug) return null
  const choose = (slug: string) => change(filledFrom(published.find((pack) => pack.slug === slug)!))
  return (
    <>
      <SwitchRow label="Update published pack" isOn={form.isUpdate} set={(isUpdate) => change({ isUpdate })} />
      {form.isUpdate && (
        <>
          <TextField
            select
            label="Update an existing pack"
            value={packSlug}
            onChange={(event) => choose(event.target.value)}
          >
            {packSlug && !published.some(({ slug }) => slug === packSlug) && (
              <MenuItem value={packSlug}>{packSlug}</MenuItem>
            )}
            {published.map(({ slug, title }) => (
              <MenuItem key={slug} value={slug}>
                {title}
              </MenuItem>
            ))}
          </TextField>
          <SwitchRow
            label="Tell people who downloaded it"
            isOn={form.notifyDownloaders}
            set={(notifyDownloaders) => change({ notifyDownloaders })}
          />
        </>
      )}
    </>
  )
}
