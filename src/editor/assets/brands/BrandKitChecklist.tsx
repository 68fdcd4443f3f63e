import OpenInNew from '@mui/icons-material/OpenInNew'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import type { Swatch } from '../../../fills/swatchRef.ts'
import {
  colorSlots,
  fontRoles,
  gradientSlots,
  logoRoles,
  swatchIdOfEntry,
  type BrandKitTokens,
  type KitMedia,
  type KitRef,
} from '../../../services/brands/brandKit.ts'
import type { SwatchMap } from '../../../services/projectFolder/project/swatchesFile.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { GroupHeading } from '../swatchLists.tsx'
import { SwatchTile, tileHandlers, type TileActions } from '../SwatchTile.tsx'

interface Row {
  key: string
  label: string
  swatch?: Swatch | undefined
  /** The one row of a list that is empty. */
  emptyState?: boolean
}
interface Actions extends TileActions {
  brandId: string
  onOpenFullEditor?: (() => void) | undefined
}

export const KitChecklistRow = ({
  row: { label, swatch, emptyState },
  brandId,
  onOpenFullEditor,
  ...actions
}: Actions & { row: Row }) => (
  <Box
    sx={{
      display: 'flex',
      alignItems: 'center',
      gap: 1,
      py: 0.5,
      '& + &': { borderTop: '1px solid var(--border-default)' },
    }}
  >
    <Box sx={{ flex: 1, minWidth: 0 }}>
      <Typography noWrap variant="body2">
        {label}
      </Typography>
      {!swatch && !emptyState && (
        <Hint>
          <i>Not set</i>
        </Hint>
      )}
    </Box>
    {swatch && <SwatchTile brandId={brandId} {...tileHandlers(swatch, actions)} />}
    {!swatch && onOpenFullEditor && (
      <Tooltip title="Opens the brand project" describeChild>
        <Button size="small" onClick={onOpenFullEditor}>
          Open full editor
        </Button>
      </Tooltip>
    )}
  </Box>
)

export const KitChecklistSection = ({ title, rows, ...actions }: Actions & { title: string; rows: readonly Row[] }) =>
  rows.length > 0 && (
    <section>
      <GroupHeading>{title}</GroupHeading>
      {rows.map((row) => (
        <KitChecklistRow key={row.key} row={row} {...actions} />
      ))}
    </section>
  )

type Entry = KitRef | KitMedia | undefined
function sectionsOf(kit: BrandKitTokens, swatches: SwatchMap): Record<string, Row[]> {
  const swatchOf = (entry: Entry) => swatches[swatchIdOfEntry(entry) ?? '']
  const fixed = <Key extends string>(
    slots: readonly { key: Key; label: string }[],
    held: Partial<Record<Key, Entry>> = {},
  ) => slots.map(({ key, label }) => ({ key, label, swatch: swatchOf(held[key]) }))
  const named = (held: Record<string, Entry> = {}) =>
    Object.entries(held).map(([name, entry]) => ({
      key: `named ${name}`,
      label: swatchOf(entry)?.name ?? name,
      swatch: swatchOf(entry),
    }))
  const extras = (held?: Record<string, Entry>) => named(held).filter(({ swatch }) => swatch)
  const orElse = (rows: Row[], label: string) => (rows.length ? rows : [{ key: 'empty', label, emptyState: true }])
  return {
    Colors: [...fixed(colorSlots, kit.colors), ...extras(kit.colors?.extras)],
    Fonts: fixed(fontRoles, kit.fonts),
    Gradients: [...fixed(gradientSlots, kit.gradients), ...extras(kit.gradients?.extras)],
    Logos: fixed(
      logoRoles.map(({ key, title }) => ({ key, label: title })),
      kit.logos,
    ),
    Vectors: orElse(named(kit.vectors), 'No extra marks yet'),
    'Text styles': orElse(named(kit.textStyles), 'No text styles yet'),
    Photos: orElse(
      named(Object.fromEntries((kit.photos ?? []).map((photo, at) => [`Photo ${at + 1}`, photo]))),
      'No photos yet',
    ),
  }
}

export const BrandKitChecklist = ({
  kit = {},
  swatches,
  ...actions
}: Actions & { kit: BrandKitTokens | undefined; swatches: SwatchMap }) => (
  <>
    <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
      <Hint>Brand kit — fill in the blanks below.</Hint>
      {actions.onOpenFullEditor && (
        <Tooltip title="Open full editor">
          <IconButton size="small" onClick={actions.onOpenFullEditor}>
            <OpenInNew sx={{ fontSize: 15 }} />
          </IconButton>
        </Tooltip>
      )}
    </Box>
    {Object.entries(sectionsOf(kit, swatches)).map(([title, rows]) => (
      <KitChecklistSection key={title} {...{ title, rows }} {...actions} />
    ))}
  </>
)
