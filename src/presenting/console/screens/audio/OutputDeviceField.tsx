import { SelectField } from '../../../../ui/fields/SelectField.tsx'

interface Props {
  label: string
  showsLabel?: boolean
  devices: { deviceId: string; label: string }[] | null
  value: string | null
  noneLabel: string
  missingLabel?: string
  onChange: (deviceId: string | null) => void
}
export const isMissing = ({ devices, value }: Pick<Props, 'devices' | 'value'>): boolean =>
  Boolean(value && devices && !devices.some(({ deviceId }) => deviceId === value))

/** A chosen device that is unplugged stays chosen: it plays again when it is back. */
export function OutputDeviceField(props: Props) {
  const { label, showsLabel, devices, value, noneLabel, missingLabel = 'Selected device not found', onChange } = props
  return (
    <SelectField
      {...{ label, showsLabel }}
      value={value ?? 'none'}
      options={[['none', noneLabel], ...(devices ?? []).map((device) => [device.deviceId, device.label] as const)]}
      {...(value && !devices ? { placeholder: '…' } : isMissing(props) && { placeholder: missingLabel })}
      onChange={(deviceId) => onChange(deviceId === 'none' ? null : deviceId)}
    />
  )
}
