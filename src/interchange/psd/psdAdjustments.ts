import type { AdjustmentLayer, LevelsAdjustmentChannel } from 'ag-psd'
import type { ManifestAdjustment } from '../../hooks/editorStore/legacy/manifestAdjustments.ts'
import { psdColorToHex } from './psdValues.ts'

const channelNames = ['composite', 'red', 'green', 'blue']
const byChannel = <Read, Made>(channels: readonly (Read | undefined)[] = [], convert: (channel: Read) => Made) =>
  Object.fromEntries(channelNames.flatMap((name, at) => (channels[at] ? [[name, convert(channels[at])]] : [])))

const levelRange = (channel: Partial<LevelsAdjustmentChannel>) => ({
  inputMin: channel.shadowInput ?? 0,
  inputMax: channel.highlightInput ?? 255,
  outputMin: channel.shadowOutput ?? 0,
  outputMax: channel.highlightOutput ?? 255,
  gamma: channel.midtoneInput ?? 1,
})

const hueRanges = ['master', 'reds', 'yellows', 'greens', 'cyans', 'blues', 'magentas'] as const
const greyWeights = { reds: 40, yellows: 60, greens: 40, cyans: 60, blues: 20, magentas: 80 }

type Kinds = {
  [Type in AdjustmentLayer['type']]: (read: Extract<AdjustmentLayer, { type: Type }>) => ManifestAdjustment
}
const kinds: Kinds = {
  'brightness/contrast': ({ brightness, contrast }) => ({ kind: 'brightnesscontrast', brightness, contrast }),
  levels: ({ channels }) => ({ kind: 'levels', levels: byChannel(channels, levelRange) }),
  curves: ({ channels = [] }) => {
    const drawn = channels.map((points) => (points?.length ? points : undefined))
    return { kind: 'curves', curves: byChannel(drawn, (points) => points) }
  },
  exposure: ({ exposure = 0, offset = 0, gamma = 1 }) => ({ kind: 'exposure', exposure: { exposure, offset, gamma } }),
  vibrance: ({ vibrance = 0, saturation = 0 }) => ({ kind: 'vibrance', vibrance: { vibrance, saturation } }),
  'hue/saturation': (read) => {
    const ranges = hueRanges.flatMap((name) => {
      const { hue = 0, saturation = 0, lightness = 0 } = read[name] ?? {}
      return read[name] || name === 'master' ? [[name, { hue, saturation, lightness }] as const] : []
    })
    return { kind: 'huesaturation', hue_saturation: Object.fromEntries(ranges) }
  },
  'color balance': ({ type: _type, ...tones }) => ({ kind: 'colorbalance', color_balance: tones }),
  'black & white': (read) => {
    const names = Object.keys(greyWeights) as (keyof typeof greyWeights)[]
    const weights = names.map((name) => [name, read[name] ?? greyWeights[name]] as const)
    return { kind: 'blackwhite', black_white: Object.fromEntries(weights) }
  },
  'photo filter': ({ color, density, preserveLuminosity }) => ({
    kind: 'photofilter',
    photo_filter: { color: psdColorToHex(color), density, preserveLuminosity },
  }),
  'gradient map': ({ name, colorStops = [], reverse, dither }) => {
    const stops = colorStops.map(({ location, color }) => ({ position: location, color: psdColorToHex(color) }))
    const map = { name, stops, reversed: reverse, dither }
    return { kind: 'gradientmap', gradient_map: map }
  },
  invert: () => ({ kind: 'invert' }),
  posterize: ({ levels }) => ({ kind: 'posterize', posterize_levels: levels }),
  threshold: ({ level }) => ({ kind: 'threshold', threshold_level: level }),
  'channel mixer': (raw) => ({ kind: 'channelmixer', raw }),
  'selective color': (raw) => ({ kind: 'selectivecolor', raw }),
  // Its tables are megabytes, which every save of the slide would write out number by number.
  'color lookup': ({ profile: _profile, lut3DFileData: _table, ...raw }) => ({ kind: 'colorlookup', raw }),
}

export const mapPsdAdjustment = (adjustment: AdjustmentLayer): ManifestAdjustment | undefined =>
  kinds[adjustment.type]?.(adjustment as never)
