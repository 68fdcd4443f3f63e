import type { SvgIconComponent } from '@mui/icons-material'
import Add from '@mui/icons-material/Add'
import Close from '@mui/icons-material/Close'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Refresh from '@mui/icons-material/Refresh'
import Star from '@mui/icons-material/Star'
import StarBorder from '@mui/icons-material/StarBorder'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import type { MouseEvent } from 'react'
import type { Swatch } from '../../../fills/swatchRef.ts'
import type { BrandFolderPick } from '../../../services/brands/brandFolders.ts'
import { brandPolicies } from '../../../services/brands/brandKit.ts'
import type { BrandSnapshot } from '../../../services/brands/brandRecords.ts'
import { Hint, stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { GroupHeading, SwatchGrid } from '../swatchLists.tsx'
import { BrandKitChecklist } from './BrandKitChecklist.tsx'

type ByBrand = (brandId: string) => void
interface Props extends Record<
  'onRemoveBrand' | 'onRefreshBrand' | 'onAcceptTemplates' | 'onSetActiveBrand' | 'onEditBrand',
  ByBrand
> {
  snapshots: readonly BrandSnapshot[]
  /** Brand projects of the workspace that it doesn't subscribe to. */
  localBrands: readonly BrandFolderPick[]
  query: string
  activeBrandId: string | null
  onAddBrand: () => void
  onRefreshAll: () => void
  onApply: (swatch: Swatch, brandId: string) => void
  onContextMenu: (event: MouseEvent, swatch: Swatch, brandId: string) => void
  onQuickAddLocalBrand: (brand: BrandFolderPick) => void
  onEditLocalBrand: (brand: BrandFolderPick) => void
}
const line = { display: 'flex', alignItems: 'center', gap: 0.5, minWidth: 0 }

const Tool = ({
  title,
  Icon,
  isOn,
  onClick,
}: {
  title: string
  Icon: SvgIconComponent
  isOn?: boolean
  onClick: () => void
}) => (
  <Tooltip title={title}>
    <IconButton size="small" color={isOn ? 'primary' : 'default'} onClick={onClick} sx={{ p: 0.5 }}>
      <Icon sx={{ fontSize: 17 }} />
    </IconButton>
  </Tooltip>
)

function BrandHead({ snapshot, ...props }: Props & { snapshot: BrandSnapshot }) {
  const { brandId, brandMeta, isOffline, subscribedVersion, templatesPending } = snapshot
  const { name = brandId, version, owner, sharing } = brandMeta ?? {}
  const isDefault = brandId === props.activeBrandId
  const policy = brandPolicies.find(({ id }) => id === sharing?.usagePolicy)
  const terms = [sharing?.usagePolicy === 'attribution' && sharing.attributionText, sharing?.rightsStatement]
    .filter(Boolean)
    .join(' — ')
  return (
    <>
      <Box sx={line}>
        <Typography noWrap component="h3" sx={{ flex: 1, fontWeight: 600 }}>
          {name}
        </Typography>
        <Tool
          title={isDefault ? 'Default brand — click to unset' : 'Set as default brand'}
          Icon={isDefault ? Star : StarBorder}
          isOn={isDefault}
          onClick={() => props.onSetActiveBrand(brandId)}
        />
        {!isOffline && <Tool title="Edit brand…" Icon={EditOutlined} onClick={() => props.onEditBrand(brandId)} />}
        <Tool title={`Remove ${name}`} Icon={Close} onClick={() => props.onRemoveBrand(brandId)} />
      </Box>
      <Box sx={{ ...line, flexWrap: 'wrap' }}>
        <Hint>{[version && `v${version}`, owner].filter(Boolean).join(' · ')}</Hint>
        {policy && <Chip size="small" variant="outlined" label={policy.label} />}
        {isOffline && <Chip size="small" color="warning" label="offline" />}
        {version && subscribedVersion && version !== subscribedVersion && (
          <Chip size="small" color="primary" label="Update available" onClick={() => props.onRefreshBrand(brandId)} />
        )}
        {templatesPending && (
          <Tooltip
            title="This brand's templates changed. New slides won't use the update until you accept it."
            describeChild
          >
            <Chip
              size="small"
              color="warning"
              label="Templates updated"
              onClick={() => props.onAcceptTemplates(brandId)}
            />
          </Tooltip>
        )}
      </Box>
      {terms && (
        <Hint>
          <i>{terms}</i>
        </Hint>
      )}
    </>
  )
}

function BrandBlock(props: Props & { snapshot: BrandSnapshot }) {
  const { brandId, brandMeta, swatches, isOffline } = props.snapshot
  const actions = {
    brandId,
    onApply: (swatch: Swatch) => props.onApply(swatch, brandId),
    onContextMenu: (event: MouseEvent, swatch: Swatch) => props.onContextMenu(event, swatch, brandId),
  }
  const found = Object.values(swatches).filter(({ name }) =>
    name.toLowerCase().includes(props.query.trim().toLowerCase()),
  )
  return (
    <Box component="section" sx={{ ...stackLook, pt: 1, borderTop: '1px solid var(--border-default)' }}>
      <BrandHead {...props} />
      {brandMeta && brandId === props.activeBrandId ? (
        <BrandKitChecklist
          kit={brandMeta.kit}
          swatches={swatches}
          {...actions}
          onOpenFullEditor={isOffline ? undefined : () => props.onEditBrand(brandId)}
        />
      ) : (
        <SwatchGrid
          swatches={found}
          emptyHint={isOffline ? 'Brand offline — using cached snapshot' : 'Brand has no swatches'}
          {...actions}
        />
      )}
    </Box>
  )
}

export const BrandList = (props: Props) => (
  <>
    <Box sx={{ ...line, justifyContent: 'space-between' }}>
      <Tool title="refresh brands" Icon={Refresh} onClick={props.onRefreshAll} />
      <Button size="small" startIcon={<Add />} onClick={props.onAddBrand}>
        Add brand
      </Button>
    </Box>
    {!props.snapshots.length && (
      <div>
        <Typography>No brands subscribed yet.</Typography>
        <Hint>Brands you create or subscribe to appear here.</Hint>
      </div>
    )}
    {props.localBrands.length > 0 && (
      <section>
        <GroupHeading>Found in your library</GroupHeading>
        {props.localBrands.map((brand) => (
          <Box key={brand.brandPath} sx={line}>
            <Typography noWrap>{brand.brandMeta.name}</Typography>
            <Box sx={{ flex: 1 }}>
              <Hint>{`v${brand.brandMeta.version}`}</Hint>
            </Box>
            <Tool title="Edit brand…" Icon={EditOutlined} onClick={() => props.onEditLocalBrand(brand)} />
            <Button size="small" sx={{ minWidth: 0 }} onClick={() => props.onQuickAddLocalBrand(brand)}>
              Add
            </Button>
          </Box>
        ))}
      </section>
    )}
    {props.snapshots.map((snapshot) => (
      <BrandBlock key={snapshot.brandId} snapshot={snapshot} {...props} />
    ))}
  </>
)
