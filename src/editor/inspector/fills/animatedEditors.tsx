import Add from '@mui/icons-material/Add'
import Casino from '@mui/icons-material/CasinoOutlined'
import Box from '@mui/material/Box'
import type { EffectParamDef } from '../../../fills/effectParams.ts'
import type { Fill, GenerativeRecipe, WarpSettings } from '../../../fills/fill.ts'
import type { GeneratorPalette } from '../../../fills/generators/manifest.ts'
import { createMotionRecipe, getGeneratorManifest, listGeneratorGroups } from '../../../fills/generators/registry.ts'
import { recipeOf } from '../../../fills/motionFills.ts'
import { defaultParamsOf, type ManifestParamDef, type ManifestPreset } from '../../../fills/parameterSchemas.ts'
import {
  applyWarpPreset,
  defaultWarpSettings,
  getWarpManifest,
  type WarpManifest,
} from '../../../fills/warpManifests.ts'
import { ColorSwatch } from '../../../ui/colors/ColorSwatch.tsx'
import { FieldButton } from '../../../ui/fields/FieldButton.tsx'
import { Caption, FieldRow, Hint } from '../../../ui/fields/fieldLayout.tsx'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { LabeledSlider } from '../../../ui/fields/LabeledSlider.tsx'
import { SearchableSelect } from '../../../ui/fields/SearchableSelect.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { PresetButtons } from '../../../ui/presets/PresetButtons.tsx'
import { patched } from '../../properties/effects/editedLayer.ts'
import { ParamControls } from '../../properties/effects/ParamControls.tsx'
import type { FillEditorProps } from './fillStack.ts'

/** What a Motion fill and a warp have in common. */
type Settings = Partial<WarpSettings>
type Colors = NonNullable<Settings['colors']>
interface SettingsProps {
  settings: Settings
  write: (patch: Settings, commit?: boolean) => void
  onCommit: () => void
}

const states = segmentsOf({ moving: 'Moving', still: 'Still' })

function TimeControls({ settings: { speed = 1, still }, write, onCommit }: SettingsProps) {
  const freeze = (state: 'moving' | 'still') =>
    write({ still: state === 'still' ? (still ?? { t: 0 }) : undefined }, true)
  const shared = { min: 0, showsReset: true, onCommit }
  return (
    <>
      <LabeledSlider
        {...shared}
        label="Speed"
        unit="×"
        max={4}
        step={0.05}
        value={speed}
        defaultValue={1}
        onChange={(next) => write({ speed: next })}
      />
      <SegmentedControl label="Time" value={still ? 'still' : 'moving'} options={states} onChange={freeze} />
      {still && <Hint>Freezes this whole layer</Hint>}
      {still && (
        <LabeledSlider
          {...shared}
          label="Frame"
          unit="s"
          max={60}
          step={0.1}
          value={still.t}
          defaultValue={0}
          onChange={(t) => write({ still: { t } })}
        />
      )}
    </>
  )
}

/** The colours that each have a job stay; the run behind them keeps within its bounds. */
export function paletteRules(palette: GeneratorPalette | undefined, count: number) {
  const { fixed = [], list } = palette ?? { list: { label: '', min: 1, max: Infinity } }
  const most = fixed.length + (list?.max ?? 0)
  return {
    shown: Math.min(count, most),
    mayAdd: count < most,
    mayRemove: (index: number) => index >= fixed.length && count > fixed.length + (list?.min ?? 0),
    captionOf: (index: number) => fixed[index] ?? (index === fixed.length ? list?.label : undefined),
  }
}

const captionLook = { maxWidth: 56, fontSize: 10, lineHeight: 1.1, textAlign: 'center', color: 'text.secondary' }

function PaletteControls({
  palette,
  settings: { colors = [] },
  write,
  onCommit,
}: SettingsProps & { palette: GeneratorPalette | undefined }) {
  const rules = paletteRules(palette, colors.length)
  const swatchOf = ({ color, colorRef }: Colors[number], index: number) => {
    const name = rules.captionOf(index)
    return (
      <Box key={index} sx={{ display: 'grid', justifyItems: 'center', alignContent: 'start', gap: 0.25 }}>
        <ColorSwatch
          label={name || `Color ${index + 1}`}
          color={/^#[\da-f]{6}00$/i.test(color) ? 'transparent' : color}
          colorRef={colorRef}
          onChange={(next, followed) =>
            write({ colors: colors.with(index, { color: next, ...(followed && { colorRef: followed }) }) })
          }
          onChangeComplete={onCommit}
          onSetNone={rules.mayRemove(index) ? () => write({ colors: colors.toSpliced(index, 1) }, true) : undefined}
        />
        {name && <Box sx={captionLook}>{name}</Box>}
      </Box>
    )
  }
  return (
    <>
      <Caption>Palette</Caption>
      <Box role="group" aria-label="Palette" sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.75 }}>
        {colors.slice(0, rules.shown).map(swatchOf)}
        {rules.mayAdd && (
          <FieldButton name="Add color" onClick={() => write({ colors: [...colors, { color: '#ffffff' }] }, true)}>
            <Add />
          </FieldButton>
        )}
      </Box>
    </>
  )
}

function asControl({
  key,
  label,
  tier,
  type,
  min = 0,
  max = 1,
  step = 0.01,
  options = [],
  default: initial,
}: ManifestParamDef): EffectParamDef {
  if (type === 'select')
    return {
      key,
      label,
      tier,
      kind: 'choice',
      options: options.map(([value, text]) => [value, text]),
      default: initial,
    }
  return { key, label, tier, kind: 'slider', min, max, step, suffix: '', default: Number(initial) }
}

interface ManifestProps extends SettingsProps {
  manifest: Pick<WarpManifest, 'params' | 'license'>
  drifts?: boolean
}
function ManifestControls({ manifest, drifts, settings, write, onCommit }: ManifestProps) {
  const values = { ...defaultParamsOf(manifest.params), ...settings.params }
  return (
    <>
      <ParamControls
        params={manifest.params.map(asControl)}
        values={values}
        drift={drifts ? { values: settings.drift, onChange: (drift) => write({ drift }) } : undefined}
        onChange={(patch) => write({ params: patched(values, patch) })}
        onCommit={onCommit}
      />
      {manifest.license && <Hint>{manifest.license.notice}</Hint>}
    </>
  )
}

/** The one whose parameters and colours the settings have. */
const activePreset = <Preset extends ManifestPreset>(
  manifest: { params: readonly ManifestParamDef[]; presets: readonly Preset[] },
  { params, colors = [] }: Settings,
) =>
  manifest.presets.find(
    (preset) =>
      manifest.params.every(
        ({ key, default: initial }) => (params?.[key] ?? initial) === (preset.params[key] ?? initial),
      ) &&
      (!preset.palette || preset.palette.join() === colors.map(({ color }) => color).join()),
  )

const groups = listGeneratorGroups()
const groupLabels = Object.fromEntries(groups.map(({ group, label }) => [group, label]))
const generators = groups.flatMap(({ generators: own }) =>
  own.map(({ id, label, group }) => ({ value: id, label, group })),
)
const seeds = 1e9

export function MotionFillEditor({ fill, onUpdate, onCommit }: FillEditorProps) {
  const recipe = recipeOf(fill)!
  const manifest = getGeneratorManifest(recipe.generator)
  const store = (change: (now: GenerativeRecipe) => GenerativeRecipe | undefined, commit: boolean) =>
    onUpdate(
      (now: Fill) => ({
        video: { ...now.video, source: { kind: 'generative', recipe: change(recipeOf(now) ?? recipe) ?? recipe } },
      }),
      commit,
    )
  const write = (patch: Settings & { seed?: number }, commit = false) => store((now) => patched(now, patch), commit)
  const props = { settings: recipe, write, onCommit }
  return (
    <>
      <SearchableSelect
        label="Generator"
        value={recipe.generator ?? ''}
        options={generators}
        groupLabels={groupLabels}
        onChange={(id) => store(() => createMotionRecipe(id), true)}
      />
      {manifest && (
        <PresetButtons
          presets={manifest.presets}
          active={activePreset(manifest, recipe)}
          onApply={({ name }) => store(({ still }) => patched(createMotionRecipe(manifest.id, name), { still }), true)}
        />
      )}
      <TimeControls {...props} />
      <FieldRow label={`Seed ${recipe.seed ?? 1}`}>
        <IconToggle name="Shuffle" onClick={() => write({ seed: Math.floor(Math.random() * seeds) }, true)}>
          <Casino />
        </IconToggle>
      </FieldRow>
      <PaletteControls palette={manifest?.palette} {...props} />
      {manifest && <ManifestControls manifest={manifest} {...props} />}
    </>
  )
}

function warpOf({ warp }: Fill, manifest: WarpManifest): WarpSettings {
  const usual = defaultWarpSettings(manifest)
  return {
    ...usual,
    ...warp,
    params: { ...usual.params, ...warp?.params },
    colors: warp?.colors?.length ? warp.colors : usual.colors,
  }
}

export function WarpFillEditor({ fill, onUpdate, onCommit }: FillEditorProps) {
  const manifest = getWarpManifest(fill.type)!
  const settings = warpOf(fill, manifest)
  const write = (patch: Settings, commit = false) =>
    onUpdate((now) => ({ warp: patched(warpOf(now, manifest), patch) }), commit)
  const props = { settings, write, onCommit }
  return (
    <>
      <PresetButtons
        presets={manifest.presets}
        active={activePreset(manifest, settings)}
        onApply={(preset) => write(applyWarpPreset(settings, manifest, preset), true)}
      />
      <TimeControls {...props} />
      {!!settings.colors?.length && <PaletteControls palette={manifest.palette} {...props} />}
      <ManifestControls drifts manifest={manifest} {...props} />
    </>
  )
}
