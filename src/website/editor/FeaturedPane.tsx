import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { SearchableSelect } from '../../ui/fields/SearchableSelect.tsx'
import { setFeaturedPack } from '../curation/curationEdits.ts'
import { effectivePack, overrideOf, packKeyOf } from '../curation/records.ts'
import { edit } from '../curation/useWebsiteStore.ts'
import { byLabel, Heading, line, Note, PackArt, scrolling, type Loaded } from './paneParts.tsx'

export function FeaturedPane({ draft, siteData: { packs } }: Loaded) {
  const key = draft.home.featured ? String(draft.home.featured.pack) : ''
  const withKey = (wanted: string) => packs.find((pack) => packKeyOf(pack) === wanted)
  const found = withKey(key)
  const pack = found && effectivePack(found, overrideOf(draft, found))
  return (
    <Box sx={scrolling}>
      <Heading>Featured</Heading>
      <SearchableSelect
        ariaLabel="Featured pack"
        placeholder="Search packs by title…"
        value={key}
        options={packs.map((one) => ({ value: packKeyOf(one), label: one.title, hint: one.kind }))}
        filter={byLabel}
        renderValue={() => pack?.title ?? (key ? `Pack ${key} (not in the data)` : 'Choose a pack')}
        onChange={(chosen) => edit((curation) => setFeaturedPack(curation, withKey(chosen)?.id ?? chosen))}
      />
      {pack ? (
        <Box sx={{ ...line, gap: 1.5 }}>
          <PackArt art={pack.art} sx={{ width: 'min(160px, 50%)' }} />
          <div>
            <Typography>{pack.title}</Typography>
            <Note>{pack.kind}</Note>
          </div>
        </Box>
      ) : (
        <Note>
          {key
            ? 'This pack is not in the loaded data; the site will fall back to its first pack.'
            : 'No billboard pack chosen.'}
        </Note>
      )}
    </Box>
  )
}
