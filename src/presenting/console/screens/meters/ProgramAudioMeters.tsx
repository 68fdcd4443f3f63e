import VolumeOff from '@mui/icons-material/VolumeOff'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import { useEffect, useState, type MouseEvent } from 'react'
import { audioEngine as mix } from '../../../../services/audio/AudioEngine.ts'
import { muteMixChannel } from '../../sound/editorSound.ts'
import { ChoiceMenu, focusRing, placeOfMenu, type Entry, type MenuPlace } from '../controls.tsx'
import { dbText, meterConstants, meterFraction } from '../../../../ui/meters/levelMeter.ts'
import { startMeterLoop, zoneColors, zoneStarts, type ChannelElements } from '../../../../ui/meters/meterLoop.ts'

interface Pair {
  name: string
  channels: { index: number; label: string; isMuted: boolean }[]
  isMuted: boolean
  mute: (isMuted: boolean, only?: number) => void
  /** Hands an element to the loop. */
  hold: (channel: number, part: keyof ChannelElements) => (element: HTMLElement | null) => void
}

function usePairs(): Pair[] {
  const [mutes, setMutes] = useState<boolean[]>([])
  const [elements] = useState<ChannelElements[]>([])
  useEffect(() => startMeterLoop(mix, elements, setMutes), [elements])
  const hold: Pair['hold'] = (channel, part) => (element) => {
    Object.assign(elements, { [channel]: { ...elements[channel], [part]: element } })
  }
  return Array.from({ length: Math.ceil(mutes.length / 2) }, (_, pair) => {
    const indexes = [pair * 2, pair * 2 + 1].filter((index) => index < mutes.length)
    const labelOf = (index: number) => (pair ? String(index + 1) : 'LR'[index]!)
    return {
      hold,
      name: pair ? `Mix ${indexes.map(labelOf).join('–')}` : 'Main',
      channels: indexes.map((index) => ({ index, label: labelOf(index), isMuted: mutes[index]! })),
      isMuted: indexes.every((index) => mutes[index]),
      mute(isMuted, only) {
        for (const index of only === undefined ? indexes : [only]) muteMixChannel(index, isMuted)
        setMutes(mutes.map((_, index) => mix.mixChannelMuted(index)))
      },
    }
  })
}

const placeOf = (db: number) => `${meterFraction(db) * 100}%`
const gradient = (towards: string) =>
  `linear-gradient(to ${towards}, ${zoneColors.safe} ${placeOf(zoneStarts.loud)}, ${zoneColors.loud} 0 ${placeOf(zoneStarts.hot)}, ${zoneColors.hot} 0)`
const whole = { position: 'absolute', inset: 0 } as const
const verb = (isMuted: boolean) => (isMuted ? 'Unmute' : 'Mute')

const Bar = ({ pair, index, isMuted }: { pair: Pair; index: number; isMuted: boolean }) => (
  <Box
    ref={pair.hold(index, 'bar')}
    data-testid={`program-audio-meter-channel-${index}`}
    sx={{
      width: 5,
      display: 'grid',
      gridTemplateRows: '4px 1fr',
      gap: '2px',
      opacity: isMuted ? 0.3 : 1,
      '& > :first-of-type': { bgcolor: 'var(--border-strong)' },
      '&[data-clipped=true] > :first-of-type': { bgcolor: zoneColors.hot },
    }}
  >
    <div data-testid={`program-audio-meter-clip-${index}`} />
    <Box sx={{ position: 'relative', overflow: 'hidden', bgcolor: '#000000' }}>
      <Box sx={{ ...whole, background: gradient('top') }} />
      <Box
        data-testid={`program-audio-meter-fill-${index}`}
        sx={{ ...whole, bgcolor: '#000000', transform: 'translateY(calc(var(--level, 100%) - 100%))' }}
      />
      <Box
        data-testid={`program-audio-meter-peak-${index}`}
        sx={{ ...whole, borderTop: '2px solid var(--peak-color)', transform: 'translateY(var(--peak, 100%))' }}
      />
      {meterConstants.scaleTicksDb.slice(1).map((db) => (
        <Box key={db} sx={{ ...whole, top: 'auto', bottom: placeOf(db), borderTop: '1px solid #ffffff30' }} />
      ))}
    </Box>
  </Box>
)

const Scale = () => (
  <Box role="img" aria-label="Meter scale, dBFS" sx={{ display: 'flex', alignItems: 'end', gap: 0.5, fontSize: 10 }}>
    <Box sx={{ flex: 1, position: 'relative', height: 4, mt: 1, mb: 2, background: gradient('right') }}>
      {meterConstants.scaleTicksDb.map((db) => (
        <Box key={db} sx={{ position: 'absolute', top: 5, left: placeOf(db), translate: db ? '-50%' : '-100%' }}>
          {dbText(db, 0)}
        </Box>
      ))}
    </Box>
    dB
  </Box>
)

const PairDetails = ({ pair }: { pair: Pair }) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minHeight: 28 }}>
    <Box sx={{ flex: 1, color: pair.isMuted ? 'error.light' : undefined }}>{pair.name}</Box>
    {pair.channels.map(({ index, label, isMuted }) => (
      <ButtonBase
        key={index}
        data-testid={`program-audio-meter-label-${index}`}
        aria-label={`${verb(isMuted)} channel ${index + 1}`}
        onClick={() => pair.mute(!isMuted, index)}
        sx={{ width: 52, justifyContent: 'space-between', font: 'inherit', fontVariantNumeric: 'tabular-nums' }}
      >
        {isMuted ? <s>{label}</s> : <b>{label}</b>}
        <span ref={pair.hold(index, 'readout')} data-testid={`program-audio-meter-db-${index}`} />
      </ButtonBase>
    ))}
    <ButtonBase
      data-testid={`program-audio-meter-mute-${pair.channels[0]!.index / 2}`}
      aria-label={`${verb(pair.isMuted)} ${pair.name}`}
      aria-pressed={pair.isMuted || (pair.channels.some(({ isMuted }) => isMuted) && 'mixed')}
      onClick={() => pair.mute(!pair.isMuted)}
    >
      <VolumeOff fontSize="small" color={pair.isMuted ? 'error' : 'disabled'} />
    </ButtonBase>
  </Box>
)

const entriesOf = ({ name, channels, isMuted, mute }: Pair): Entry[] => [
  name,
  { label: `${verb(isMuted)} ${name}`, testId: 'program-audio-meter-menu-pair', act: () => mute(!isMuted) },
  ...(channels.length > 1 ? channels : []).map(({ index, label, isMuted: isOff }) => ({
    label: isOff ? `Unmute ${label}` : `Mute ${label} only`,
    testId: `program-audio-meter-menu-channel-${index}`,
    act: () => mute(!isOff, index),
  })),
]
const hatched = `repeating-linear-gradient(45deg, ${zoneColors.hot}80 0 2px, transparent 2px 6px)`

/** How loud the program is, channel by channel, and the switches that mute them. */
export function ProgramAudioMeters() {
  const pairs = usePairs()
  const [menu, setMenu] = useState<{ place: MenuPlace; at: number } | null>(null)
  const open = (at: number) => (event: MouseEvent<HTMLElement>) => setMenu({ place: placeOfMenu(event), at })
  const details = (
    <Box data-testid="program-audio-meter-details" sx={{ width: 220 }}>
      <b>Program audio</b>
      {pairs.map((pair) => (
        <PairDetails key={pair.name} pair={pair} />
      ))}
      <Scale />
    </Box>
  )
  const chosen = menu && pairs[menu.at]
  return (
    <>
      <Tooltip title={menu ? '' : details} placement="left" describeChild enterDelay={300} leaveDelay={120}>
        <Box
          data-testid="program-audio-meters"
          data-channels={pairs.flatMap(({ channels }) => channels).length}
          sx={{ display: 'flex', flex: 'none' }}
        >
          {pairs.map((pair, at) => (
            <ButtonBase
              key={pair.name}
              data-testid={`program-audio-meter-pair-${at}`}
              aria-label={`Sound of ${pair.name}${pair.isMuted ? ', muted' : ''}`}
              aria-haspopup="menu"
              onClick={open(at)}
              onContextMenu={open(at)}
              sx={{
                alignItems: 'stretch',
                gap: '1px',
                px: '2px',
                ...focusRing,
              }}
            >
              {pair.channels.map(({ index, isMuted }) => (
                <Bar key={index} pair={pair} index={index} isMuted={isMuted} />
              ))}
              {pair.isMuted && (
                <Box data-testid={`program-audio-meter-muted-${at}`} sx={{ ...whole, background: hatched }} />
              )}
            </ButtonBase>
          ))}
        </Box>
      </Tooltip>
      {chosen && <ChoiceMenu place={menu.place} entries={entriesOf(chosen)} onClose={() => setMenu(null)} />}
    </>
  )
}
