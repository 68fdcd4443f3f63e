import LockOutlined from '@mui/icons-material/LockOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import { useEffect, useState, type DragEvent, type MouseEvent, type ReactNode } from 'react'
import type { Swatch } from '../../fills/swatchRef.ts'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { gradientValueToFillGradient } from '../../layers/swatches/propagateSwatch.ts'
import { assetHashOf } from '../../services/projectFolder/assets/mediaSwatches.ts'
import { SWATCH_DRAG_TYPE } from '../../services/projectFolder/assets/placeableMedia.ts'
import { gradientCss } from '../../ui/colors/gradientStops.ts'
import { referenceTo } from './swatchActions.ts'
import { SwatchTilePreview, tilePaper } from './SwatchTilePreview.tsx'

/** What the tiles of a list report. */
export interface TileActions {
  onApply: (swatch: Swatch) => void
  onContextMenu?: ((event: MouseEvent, swatch: Swatch) => void) | undefined
  onHover?: ((swatch: Swatch | null) => void) | undefined
}
interface TileProps {
  swatch: Swatch
  selected?: boolean
  /** For a swatch of a subscribed brand. */
  brandId?: string | undefined
  onClick: () => void
  onContextMenu?: (event: MouseEvent) => void
  onHover?: (isOver: boolean) => void
}
export const tilePx = 56

export const tileHandlers = (swatch: Swatch, { onApply, onContextMenu, onHover }: TileActions) => ({
  swatch,
  onClick: () => onApply(swatch),
  onContextMenu: (event: MouseEvent) => onContextMenu?.(event, swatch),
  onHover: (isOver: boolean) => onHover?.(isOver ? swatch : null),
})

function usePicture(swatch: Swatch): string | undefined {
  const hash = swatch.kind === 'media' ? assetHashOf(swatch) : undefined
  const [found, setFound] = useState<{ hash: string; url: string | null }>()
  useEffect(() => {
    const assets = folderState.getState().projectService?.assetService
    if (!hash || !assets) return
    const find = async () =>
      setFound({ hash, url: (await assets.getAssetThumbnailUrl(hash)) ?? (await assets.getAssetUrl(hash)) })
    find().catch(() => {})
  }, [hash])
  return (found?.hash === hash && found?.url) || undefined
}

const badge = { position: 'absolute', top: 2, p: '1px', fontSize: 13, borderRadius: '50%' } as const
export function SwatchLockBadge({ editable, replaceable }: Swatch['permissions']) {
  if (editable) return null
  const look = replaceable ? { bgcolor: '#0007', boxShadow: '0 0 0 1px #fffc' } : { bgcolor: '#000' }
  return (
    <LockOutlined
      titleAccess={replaceable ? 'master-lock' : 'full-lock'}
      sx={{ ...badge, ...look, right: 2, color: '#fff' }}
    />
  )
}

function TileFrame({
  swatch,
  selected,
  brandId,
  onClick,
  onContextMenu,
  onHover,
  sx,
  children,
}: TileProps & { sx: object; children: ReactNode }) {
  const startDrag = ({ dataTransfer }: DragEvent) => {
    const { ephemeral, ...stored } = swatch
    // Where it is dropped, it is looked up by its id.
    if (ephemeral) useEditorStore.getState().addSwatch(stored)
    dataTransfer.setData(SWATCH_DRAG_TYPE, JSON.stringify(referenceTo(swatch, brandId)))
    dataTransfer.setData('text/plain', swatch.name)
    dataTransfer.effectAllowed = 'copy'
  }
  const outline = selected ? '2px solid var(--accent-main)' : '1px solid var(--border-default)'
  return (
    <Tooltip title={swatch.name} disableInteractive>
      <ButtonBase
        component="div"
        draggable
        onDragStart={startDrag}
        onClick={onClick}
        onContextMenu={(event: MouseEvent) => (event.preventDefault(), onContextMenu?.(event))}
        onMouseEnter={() => onHover?.(true)}
        onMouseLeave={() => onHover?.(false)}
        sx={{
          ...sx,
          outline,
          borderRadius: 1.5,
          overflow: 'hidden',
          '&:hover, &:focus-visible': { outline: '2px solid var(--accent-main)' },
        }}
      >
        {children}
        {swatch.pinned && (
          <LockOutlined titleAccess="locked" sx={{ ...badge, left: 2, color: '#222', bgcolor: '#fffc' }} />
        )}
        <SwatchLockBadge {...swatch.permissions} />
      </ButtonBase>
    </Tooltip>
  )
}

export function SwatchTile(props: TileProps) {
  const { swatch } = props
  const picture = usePicture(swatch)
  const value = useEditorStore(({ activeThemeMode }) => swatch.modes?.[activeThemeMode] ?? swatch.value)
  const background =
    swatch.kind === 'color'
      ? (value as string)
      : swatch.kind === 'gradient'
        ? gradientCss(gradientValueToFillGradient(value))
        : tilePaper
  return (
    <TileFrame {...props} sx={{ width: tilePx, height: tilePx, flex: 'none', background }}>
      {picture ? (
        <Box
          component="img"
          src={picture}
          alt=""
          draggable={false}
          sx={{ width: '100%', height: '100%', objectFit: 'cover' }}
        />
      ) : (
        <SwatchTilePreview swatch={{ ...swatch, value }} />
      )}
    </TileFrame>
  )
}

export function MediaSwatchTile(props: Omit<TileProps, 'brandId'>) {
  const picture = usePicture(props.swatch)
  return (
    <TileFrame {...props} sx={{ width: '100%', minHeight: 40, fontSize: 11, color: 'text.secondary' }}>
      {picture ? <Box component="img" src={picture} alt="" draggable={false} sx={{ width: '100%' }} /> : 'loading…'}
    </TileFrame>
  )
}
