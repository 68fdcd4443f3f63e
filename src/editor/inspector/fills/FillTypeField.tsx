import { createFill } from '../../../fills/createFill.ts'
import type { Fill } from '../../../fills/fill.ts'
import { optionsOf, SelectField } from '../../../ui/fields/SelectField.tsx'
import { pickMedia } from '../../properties/pickMedia.ts'
import type { FillEditorProps } from './fillStack.ts'
import { withMedia } from './mediaEdits.ts'

const types = optionsOf<string>({ color: 'Color', gradient: 'Gradient', image: 'Image' })
export const switchesType = ({ type }: Fill): boolean => types.some(([one]) => one === type)

/** The fill keeps its place, its opacity and what it was before, so that the way back loses nothing. */
export function asFillType(fill: Fill, type: string): Partial<Fill> {
  const color = fill.color ?? fill.gradient?.colorStops[0]?.color ?? '#ffffff'
  if (type === 'color') return { type, color }
  const usual = createFill('gradient').gradient!
  const fromColor = { ...usual, colorStops: usual.colorStops.with(0, { offset: 0, color, opacity: 1 }) }
  return { type, gradient: { ...(fill.gradient ?? fromColor), enabled: true } }
}

/** Turns a colour, a gradient and a picture into each other. Without a picture chosen, nothing changes. */
export function FillTypeField({ fill, onUpdate }: FillEditorProps) {
  const choose = async (type: string) => {
    // A picture that isn't shown would still be kept, packed and loaded with the layer.
    if (type !== 'image') return onUpdate((now) => ({ ...asFillType(now, type), image: undefined }), true)
    const media = await pickMedia('image')
    if (media) onUpdate((now) => ({ type, ...withMedia({ ...now, type }, media) }), true)
  }
  return <SelectField label="Fill type" value={fill.type} options={types} onChange={choose} />
}
