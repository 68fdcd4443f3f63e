import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import SvgIcon from '@mui/material/SvgIcon'
import { useState } from 'react'
import { wholeOutline } from '../../geometry/shapePaths.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import { RailButton, RailCorner, RailMenu } from './RailButton.tsx'

const kinds: readonly (readonly [kind: string, label: string])[] = [
  ['rect', 'Rectangle'],
  ['rounded-rect', 'Rounded rectangle'],
  ['circle', 'Circle'],
  ['line', 'Line'],
  ['triangle', 'Triangle'],
  ['right-triangle', 'Right triangle'],
  ['rhombus', 'Rhombus'],
  ['polygon', 'Polygon'],
  ['star', 'Star'],
  ['arrow', 'Arrow'],
  ['double-arrow', 'Double arrow'],
  ['chevron', 'Chevron'],
  ['banner', 'Banner'],
  ['tag', 'Tag'],
  ['speech-bubble', 'Speech bubble'],
  ['shield', 'Shield'],
  ['seal', 'Seal'],
  ['squircle', 'Squircle'],
  ['stadium', 'Pill'],
  ['arch', 'Arch'],
  ['half-circle', 'Half circle'],
  ['quarter-round', 'Quarter circle'],
  ['teardrop', 'Teardrop'],
  ['blob', 'Blob'],
  ['octagon', 'Octagon'],
  ['trapezoid', 'Trapezoid'],
  ['parallelogram', 'Parallelogram'],
]
const side = 18

/** Each kind by the outline that it has on the slide. */
function ShapeIcon({ kind, sx }: { kind: string; sx?: object }) {
  const { shape } = createShapeLayer(0, 0, kind)
  const outline = wholeOutline(shape!.type, side, side, { ...shape, cornerRadius: shape!.cornerRadius && 5 })
  return (
    <SvgIcon sx={{ ...sx, fill: 'none', stroke: 'currentColor', strokeWidth: 1.8, strokeLinejoin: 'round' }}>
      <path d={outline} transform="translate(3 3)" />
    </SvgIcon>
  )
}

export function ShapeButton({ isDisabled }: { isDisabled: boolean }) {
  const isOn = useEditorStore((state) => state.activeTool === 'shape')
  const kind = useEditorStore((state) => state.activeShapeType)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const choose = (next: string) => {
    setAnchor(null)
    useEditorStore.getState().setActiveTool('shape', next)
  }
  return (
    <>
      <RailButton
        label="Shape"
        hint="Drag out a shape. Shift keeps it as high as wide."
        Icon={({ sx }) => <ShapeIcon kind={kind} {...(sx && { sx })} />}
        isOn={isOn}
        isDisabled={isDisabled}
        onClick={() => choose(kind)}
        corner={<RailCorner label="All shapes" isOpen={anchor !== null} isOn={isOn} onOpen={setAnchor} />}
      />
      <RailMenu
        anchor={anchor}
        onClose={() => setAnchor(null)}
        slotProps={{ list: { sx: { display: 'grid', gridTemplateColumns: 'repeat(6, 40px)', p: 1 } } }}
      >
        {kinds.map(([id, label]) => (
          <MenuItem
            key={id}
            selected={id === kind}
            aria-label={label}
            title={label}
            onClick={() => choose(id)}
            sx={{ p: 0, width: 40, height: 40, minHeight: 0, justifyContent: 'center', borderRadius: 1 }}
          >
            <Box component="span" sx={{ display: 'inline-flex', color: 'text.primary' }}>
              <ShapeIcon kind={id} />
            </Box>
          </MenuItem>
        ))}
      </RailMenu>
    </>
  )
}
