import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import Button from '@mui/material/Button'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ProgressRing } from '../library/TileActions.tsx'
import { installPack, useDownloadShares, type PackName } from './packActions.ts'

/** Whether the pack is here, on its way, or to be had. */
export function PackStatus({ pack }: { pack: PackName }) {
  const isWhole = useEditorStore((state) => state.installedPacks[pack.slug]?.hydration === 'full')
  const share = useDownloadShares((shares) => shares[pack.slug])
  if (share !== undefined) return <ProgressRing share={share} />
  if (isWhole) return <CheckCircleOutlined titleAccess="Downloaded" color="success" sx={{ fontSize: 18 }} />
  return (
    <Button
      size="small"
      aria-label={`Add ${pack.name}`}
      onClick={() => void installPack(pack)}
      sx={{ minWidth: 0, px: 0.75, py: 0 }}
    >
      Add
    </Button>
  )
}
