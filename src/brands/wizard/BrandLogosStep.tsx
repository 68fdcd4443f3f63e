import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { logoRoles } from '../../services/brands/brandKit.ts'
import type { DraftMedia } from '../../services/brands/brandKitDraft.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { AddTile, DropArea, RemovableTile, Thumb, tileGrid } from './mediaParts.tsx'
import { importAll, useBusy, withNewMedia, withoutKey, type StepProps } from './step.ts'

function LogoSlotCard({
  role: { key, title, hint },
  draft,
  onChange,
  importMedia,
  thumbs,
}: StepProps & { role: (typeof logoRoles)[number] }) {
  const [isBusy, run] = useBusy()
  const logo = draft.logos[key]
  const take = ([file]: File[]) =>
    void run(async () => {
      const media = file && (await importMedia(file))
      if (media) onChange((latest) => ({ ...latest, logos: { ...latest.logos, [key]: media } }))
    })
  const choose = () => void pickFiles('image/*').then(take)
  return (
    <DropArea label={title} onFiles={take}>
      <Box>
        <Typography sx={{ fontWeight: 600 }}>{key === 'primary' ? `${title} *` : title}</Typography>
        <Hint>{hint}</Hint>
      </Box>
      {logo ? (
        <>
          <Thumb src={thumbs[logo.assetHash]} heightPx={56} />
          <Box sx={{ display: 'flex', alignItems: 'center', minWidth: 0 }}>
            <Typography noWrap variant="caption" sx={{ flex: 1 }}>
              {logo.name}
            </Typography>
            <Button size="small" disabled={isBusy} onClick={choose}>
              Replace
            </Button>
            <Button
              size="small"
              color="inherit"
              disabled={isBusy}
              onClick={() => onChange({ ...draft, logos: withoutKey(draft.logos, key) })}
            >
              Remove
            </Button>
          </Box>
        </>
      ) : (
        <Button variant="outlined" disabled={isBusy} onClick={choose}>
          {isBusy ? 'Importing…' : 'Add image'}
        </Button>
      )}
    </DropArea>
  )
}

const VectorMarkTile = ({
  mark,
  src,
  onRename,
  onRemove,
}: {
  mark: DraftMedia
  src: string | undefined
  onRename: (name: string) => void
  onRemove: () => void
}) => (
  <RemovableTile media={mark} src={src} onRemove={onRemove}>
    <CommitTextField label="Name of the mark" value={mark.name} onChange={onRename} />
  </RemovableTile>
)

function VectorMarksSection({ draft, onChange, importMedia, thumbs }: StepProps) {
  const [isBusy, run] = useBusy()
  const add = async () => {
    const files = (await pickFiles('.svg,image/svg+xml', { isMultiple: true })).filter(
      ({ type, name }) => type === 'image/svg+xml' || /\.svg$/i.test(name),
    )
    await run(async () => {
      const marks = await importAll(files, importMedia)
      onChange((latest) => ({ ...latest, vectors: withNewMedia(latest.vectors, marks) }))
    })
  }
  return (
    <Section title="Vector marks">
      <Hint>Extra SVG marks beyond your logo set — social icons, seasonal marks, and the like.</Hint>
      <Box sx={tileGrid}>
        {draft.vectors.map((mark, at) => (
          <VectorMarkTile
            key={mark.swatchId}
            mark={mark}
            src={thumbs[mark.assetHash]}
            onRename={(name) => onChange({ ...draft, vectors: draft.vectors.with(at, { ...mark, name }) })}
            onRemove={() => onChange({ ...draft, vectors: draft.vectors.toSpliced(at, 1) })}
          />
        ))}
        <AddTile label="Add mark" isBusy={isBusy} onClick={() => void add()} />
      </Box>
    </Section>
  )
}

export const BrandLogosStep = (props: StepProps) => (
  <>
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
      {logoRoles.map((role) => (
        <LogoSlotCard key={role.key} {...props} role={role} />
      ))}
    </Box>
    <VectorMarksSection {...props} />
  </>
)
