import type { OutputDisplayInfo, PopoutOptions } from '../../../../../bridge/areas/outputs.ts'
import { hasHost } from '../../../../services/app/hasHost.ts'
import { Hint, Pair } from '../../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../../ui/fields/NumberField.tsx'
import { SelectField } from '../../../../ui/fields/SelectField.tsx'
import { ovcUpdateDestination } from '../../outputs/destinations.ts'
import { seedOfDisplay, useDisplays } from '../outputs/useDisplays.ts'
import { fieldsOf, NotedSwitch, type KindProps } from './kindFields.tsx'

export function WindowSizeSettings({ destination }: KindProps) {
  const { opts, change } = fieldsOf<PopoutOptions>(destination)
  const field = (name: 'width' | 'height', label: string) => (
    <NumberField
      label={label}
      value={Number(opts[name])}
      min={1}
      decimals={0}
      onChange={(side) => change({ [name]: Math.round(side) })}
    />
  )
  return (
    <>
      <Pair>
        {field('width', 'Width')}
        {field('height', 'Height')}
      </Pair>
      <Hint>Window size in pixels. Re-arm to apply.</Hint>
    </>
  )
}

const nameOf = ({ label, hasEditorWindow, primary }: OutputDisplayInfo) =>
  `${label}${hasEditorWindow ? ' (this screen)' : primary ? ' (primary)' : ''}`

export function ScreenDisplaySettings({ destination }: KindProps) {
  const { opts, change } = fieldsOf<PopoutOptions & { displayLabel?: string }>(destination)
  const displays = useDisplays() ?? []
  const { displayLabel = 'No display bound', fullscreen = true } = opts
  const pick = (id: string) => {
    const seed = seedOfDisplay(displays.find((display) => String(display.id) === id)!)
    change(seed.opts!)
    // A name that somebody gave it stays.
    if (destination.label === displayLabel) ovcUpdateDestination(destination.id, { label: seed.label! })
  }
  const isListed = displays.some(({ id }) => String(id) === String(opts.displayId))
  return (
    <>
      <SelectField
        label="Display"
        value={String(opts.displayId)}
        options={displays.map((display) => [String(display.id), nameOf(display)])}
        {...(!isListed && { placeholder: displayLabel })}
        disabled={!displays.length}
        onChange={pick}
      />
      <Hint>
        {hasHost()
          ? 'Which screen this output covers. Re-arm to apply.'
          : `${displayLabel} — display list needs the desktop app.`}
      </Hint>
      <NotedSwitch
        label="Fullscreen"
        note={`${fullscreen ? 'Covers the whole display.' : 'Opens a movable window on that display instead.'} Re-arm to apply.`}
        checked={fullscreen}
        onChange={(isOn) => change({ fullscreen: isOn })}
      />
    </>
  )
}
