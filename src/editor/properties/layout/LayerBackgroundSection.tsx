import Button from '@mui/material/Button'
import { createFill } from '../../../fills/createFill.ts'
import { isPaintFill, type Fill, type ImageFill } from '../../../fills/fill.ts'
import { withLayerFills } from '../../../layers/fillLists.ts'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { WithButtons } from '../../../ui/fields/fieldLayout.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { currentLayer } from '../effects/editedLayer.ts'
import { fillsOf, recolored } from '../layerPaint.ts'
import { pickMedia } from '../pickMedia.ts'
import { thenStep, type SectionProps } from '../section.ts'

const modes = segmentsOf({ none: 'None', color: 'Color', image: 'Image' })
const fits = Object.entries({ cover: 'Fill the box', contain: 'Show it whole', fill: 'Stretch' })

/** The one paint of a frame or a button. Its effects stay as they are. */
export default function LayerBackgroundSection({ layer, onChange, pushHistory }: SectionProps) {
  const primary = fillsOf(layer).findLast(isPaintFill)
  const replace = (paint: Fill | null) => {
    const now = currentLayer(layer)
    onChange(withLayerFills(now, [...(paint ? [paint] : []), ...fillsOf(now).filter((fill) => !isPaintFill(fill))]))
  }
  const choosePicture = async () => {
    const { src, assetHash } = (await pickMedia('image')) ?? {}
    if (src)
      thenStep(replace)(
        createFill('image', { image: { src, fit: primary?.image?.fit ?? 'cover', ...(assetHash && { assetHash }) } }),
      )
  }
  const mode = primary?.type ?? 'none'
  const setMode = (next: string) => {
    if (next === 'image' && mode !== 'image') void choosePicture()
    else if (next !== mode)
      thenStep(replace)(next === 'color' ? createFill('color', { color: primary?.color ?? '#ffffff' }) : null)
  }
  return (
    <>
      <SegmentedControl label="Kind of background" value={mode} options={modes} onChange={setMode} />
      {primary?.type === 'color' && (
        <ColorRow
          label="Background color"
          color={primary.color ?? '#ffffff'}
          colorRef={primary.colorRef}
          onChange={(color, colorRef) => replace(recolored(primary, color, colorRef))}
          onChangeComplete={pushHistory}
        />
      )}
      {primary?.image && mode === 'image' && (
        <WithButtons>
          <SelectField
            label="Fit"
            value={primary.image.fit ?? 'cover'}
            options={fits}
            onChange={thenStep((fit: string) =>
              replace({ ...primary, image: { ...primary.image!, fit } as ImageFill }),
            )}
          />
          <Button size="small" onClick={() => void choosePicture()}>
            Change…
          </Button>
        </WithButtons>
      )}
    </>
  )
}
