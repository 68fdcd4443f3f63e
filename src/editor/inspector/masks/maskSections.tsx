import Button from '@mui/material/Button'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getLayerFills } from '../../../layers/fillLists.ts'
import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { GradientMaskSource, LayerMask, TextureMaskSource } from '../../../layers/mask.ts'
import { Caption, Disclosure, FieldRow, Hint, Pair } from '../../../ui/fields/fieldLayout.tsx'
import { LabeledSlider, PercentSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { optionsOf, SelectField } from '../../../ui/fields/SelectField.tsx'
import { CurvesEditor } from '../../properties/effects/CurvesEditor.tsx'
import { pickMedia } from '../../properties/pickMedia.ts'
import { MediaThumbnail } from '../fills/mediaOfFill.tsx'

const { getState } = useEditorStore

interface SourceProps<Source> {
  layer: Layer
  maskId: string
  source: Source
  onChange: (patch: Partial<Source>, commit?: boolean) => void
  onCommit: () => void
}

export const MaskButton = ({
  children,
  ...button
}: {
  children: string
  onClick: () => unknown
  disabled?: boolean
}) => (
  <Button
    size="small"
    variant="outlined"
    color="inherit"
    {...button}
    sx={{ px: 0.5, whiteSpace: 'nowrap', fontSize: 'var(--font-size-sm)', borderColor: 'divider' }}
  >
    {children}
  </Button>
)

export const pictureOf = (layer: Layer): MediaSource | undefined =>
  [layer.image, ...getLayerFills(layer).map(({ type, image }) => (type === 'image' ? image : undefined))].findLast(
    (media) => media?.src,
  )

const channels = segmentsOf({ luma: 'Luminance', alpha: 'Alpha' })
const fits = optionsOf({ cover: 'Cover', contain: 'Contain', fill: 'Stretch', tile: 'Tile', none: 'Actual size' })

export function MaskImageSection({ layer, maskId, source, onChange }: SourceProps<Partial<TextureMaskSource>>) {
  const others = useEditorStore((state) => state.layers).filter((other) => other.id !== layer.id && pictureOf(other))
  const take = (picture: MediaSource | null | undefined) =>
    picture && onChange({ src: picture.src, assetHash: picture.assetHash }, true)
  return (
    <>
      <Caption>Mask Image</Caption>
      {source.src ? (
        <MediaThumbnail media={source} sx={{ width: '100%', height: 56, filter: 'grayscale(1)' }} />
      ) : (
        <Hint>No image — this mask does nothing yet</Hint>
      )}
      <Pair>
        <MaskButton onClick={async () => take(await pickMedia('image'))}>
          {source.src ? 'Replace image…' : 'Choose image…'}
        </MaskButton>
        <MaskButton disabled={!source.src} onClick={() => getState().enterMaskTextureEditMode(layer.id, maskId)}>
          Place on canvas
        </MaskButton>
      </Pair>
      {others.length > 0 && (
        <SelectField
          label="Use image from layer"
          showsLabel={false}
          placeholder="Use image from layer…"
          value=""
          options={others.map(({ id, name, type }) => [id, name || type] as const)}
          onChange={(id) => take(pictureOf(others.find((other) => other.id === id)!))}
        />
      )}
      <FieldRow label="Channel">
        <SegmentedControl
          label="Channel"
          value={source.channel ?? 'luma'}
          options={channels}
          onChange={(channel) => onChange({ channel }, true)}
        />
      </FieldRow>
      <SelectField
        label="Fit"
        value={source.fit ?? 'cover'}
        options={fits}
        onChange={(fit) => onChange({ fit }, true)}
      />
    </>
  )
}

const shapes = segmentsOf({ linear: 'Linear', radial: 'Radial' })

export function GradientMaskSection({ layer, maskId, source, onChange, onCommit }: SourceProps<GradientMaskSource>) {
  const slider = (key: 'startValue' | 'endValue' | 'midpoint', label: string, usual: number, margin = 0) => (
    <PercentSlider
      {...{ label, onCommit }}
      min={margin}
      max={100 - margin}
      value={source[key] ?? usual}
      defaultValue={usual}
      onChange={(share) => onChange({ [key]: share })}
    />
  )
  return (
    <>
      <Pair>
        <MaskButton onClick={() => getState().enterGradientMaskEdit(layer.id, maskId)}>Edit on canvas</MaskButton>
        <MaskButton onClick={() => onChange({ start: { ...source.end }, end: { ...source.start } }, true)}>
          Flip direction
        </MaskButton>
      </Pair>
      <FieldRow label="Shape">
        <SegmentedControl
          label="Shape"
          value={source.type}
          options={shapes}
          onChange={(type) => onChange({ type }, true)}
        />
      </FieldRow>
      {slider('startValue', 'Start', 1)}
      {slider('endValue', 'End', 0)}
      {slider('midpoint', 'Midpoint', 0.5, 5)}
    </>
  )
}

type MaskTone = NonNullable<LayerMask['tone']>
interface ToneProps {
  tone: Partial<MaskTone> | undefined
  onChange: (tone: MaskTone | undefined) => void
  onCommit: () => void
}

export function MaskToneSection({ tone, onChange, onCommit }: ToneProps) {
  const whole = { black: 0, white: 255, gamma: 1, ...tone }
  const { black, white, gamma } = whole
  const write = (patch: Partial<MaskTone>) => onChange({ ...whole, ...patch })
  const reset = () => {
    onChange(undefined)
    onCommit()
  }
  return (
    <Disclosure title="Mask Tone">
      <LabeledSlider
        label="Black"
        min={0}
        max={254}
        value={black}
        defaultValue={0}
        onChange={(level) => write({ black: Math.min(level, white - 1) })}
        onCommit={onCommit}
      />
      <LabeledSlider
        label="White"
        min={1}
        max={255}
        value={white}
        defaultValue={255}
        onChange={(level) => write({ white: Math.max(level, black + 1) })}
        onCommit={onCommit}
      />
      <PercentSlider
        label="Gamma"
        min={10}
        max={300}
        value={gamma}
        defaultValue={1}
        onChange={(next) => write({ gamma: next })}
        onCommit={onCommit}
      />
      <Disclosure title="Curve">
        <CurvesEditor
          isOneChannel
          values={{ composite: tone?.curve }}
          onChange={({ composite }) => write({ curve: composite as MaskTone['curve'] })}
          onCommit={onCommit}
        />
      </Disclosure>
      <MaskButton disabled={!tone} onClick={reset}>
        Reset
      </MaskButton>
    </Disclosure>
  )
}
