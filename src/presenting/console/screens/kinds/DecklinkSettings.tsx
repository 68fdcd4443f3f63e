import CircularProgress from '@mui/material/CircularProgress'
import { useEffect, useState } from 'react'
import type { DecklinkDevice, DecklinkOptions } from '../../../../../bridge/areas/outputs.ts'
import { Hint } from '../../../../ui/fields/fieldLayout.tsx'
import { SelectField } from '../../../../ui/fields/SelectField.tsx'
import { useDestinations } from '../outputs/useRenderSourceRows.ts'
import { fieldsOf, NotedSwitch, type KindProps } from './kindFields.tsx'

type Options = DecklinkOptions & { deviceLabel?: string }
const isInactive = ({ duplex }: DecklinkDevice) => duplex === 'inactive'

function DeviceField({ destination, devices }: KindProps & { devices: DecklinkDevice[] }) {
  const { opts, change } = fieldsOf<Options>(destination)
  const used = useDestinations().map((other) => other.kind === 'decklink' && other.opts['devicePersistentId'])
  const markOf = (device: DecklinkDevice) => {
    if (device.persistentId === opts.devicePersistentId) return ''
    return isInactive(device) ? ' (inactive)' : used.includes(device.persistentId) ? ' (in use)' : ''
  }
  const pick = (devicePersistentId: string) => {
    const { name, modes, supportsExternalKeying } = devices.find(
      ({ persistentId }) => persistentId === devicePersistentId,
    )!
    const displayMode = (modes.find(({ mode }) => mode === opts.displayMode) ?? modes[0])?.mode ?? ''
    change({
      devicePersistentId,
      deviceLabel: name,
      displayMode,
      keying: (supportsExternalKeying && opts.keying) || 'none',
    })
  }
  return (
    <>
      <SelectField
        label="Device"
        placeholder="Choose a connector"
        value={opts.devicePersistentId ?? ''}
        options={devices.map((device) => [device.persistentId, device.name + markOf(device)])}
        refused={devices.filter(markOf).map(({ persistentId }) => persistentId)}
        onChange={pick}
      />
      {devices.some(isInactive) && (
        <Hint>
          Some connectors are inactive in the card's current profile — change the DeckLink profile in Blackmagic Desktop
          Video Setup to use them.
        </Hint>
      )}
    </>
  )
}

function Switches({ destination, device }: KindProps & { device: DecklinkDevice | undefined }) {
  const { opts, change } = fieldsOf<Options>(destination)
  const isKeyed = opts.keying === 'external'
  const keyNote = isKeyed ? 'Uses the linked SDI pair for key + fill.' : 'Send opaque fill only.'
  const flag = (name: 'diagnostic' | 'sharedTexture' | 'premultiply', label: string, note: string) => (
    <NotedSwitch
      label={label}
      note={`${note} Re-arm to apply.`}
      checked={opts[name] === true}
      onChange={(isOn) => change({ [name]: isOn })}
    />
  )
  return (
    <>
      <NotedSwitch
        label="Key + Fill"
        note={device && !device.supportsExternalKeying ? 'This device has no external keyer' : keyNote}
        checked={isKeyed}
        disabled={!device?.supportsExternalKeying}
        onChange={(isOn) => change({ keying: isOn ? 'external' : 'none' })}
      />
      {flag('diagnostic', 'Frame counter', 'Burns a counter into the SDI output to spot skips.')}
      {flag(
        'sharedTexture',
        'Zero-copy capture (experimental)',
        'Sends the card frames straight off the GPU instead of copying them on the main thread — smoother animations and dissolves. macOS only; falls back on its own if the card refuses.',
      )}
      {isKeyed &&
        flag(
          'premultiply',
          'Legacy premultiply',
          'Multiplies the fill by alpha a second time (darkens soft edges). Only for A/B against pre-fix output.',
        )}
    </>
  )
}

export function DecklinkSettings({ destination }: KindProps) {
  const { opts, change } = fieldsOf<Options>(destination)
  const [listed, setListed] = useState<DecklinkDevice[] | null>(null)
  useEffect(() => {
    const listing = globalThis.desktopAPI?.orvanePopout.listDecklinkDevices() ?? Promise.resolve([])
    listing.then(setListed, () => setListed([]))
  }, [])
  if (!listed)
    return (
      <Hint>
        <CircularProgress size={12} /> Finding devices…
      </Hint>
    )
  const devices = listed.filter(({ supportsPlayback }) => supportsPlayback)
  if (!devices.length) return <Hint>No DeckLink playback devices found.</Hint>
  const device = devices.find(({ persistentId }) => persistentId === opts.devicePersistentId)
  return (
    <>
      <DeviceField destination={destination} devices={devices} />
      <SelectField
        label="Display mode"
        placeholder="Choose a mode"
        value={opts.displayMode ?? ''}
        options={(device?.modes ?? []).map(({ mode }) => [mode, mode])}
        disabled={!device}
        onChange={(displayMode) => change({ displayMode })}
      />
      <Switches destination={destination} device={device} />
    </>
  )
}
