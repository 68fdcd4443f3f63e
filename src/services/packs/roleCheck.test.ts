import { expect, it } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { validateThemeRoles } from './roleCheck.ts'

it.each([
  [{ role: 'Title' }, undefined, []],
  [{ role: 'heading', visible: false }, undefined, ['One has no heading.']],
  [{ role: 'Banner', visible: false }, 'lyrics', []],
  [{ role: 'Banner' }, 'lyrics', ['Box has an unrecognized role "Banner".']],
  [{ role: '  ', name: '' }, 'lyrics', ['Layer has no role — it will not be poured or found by search.']],
  [{ type: 'shape' }, 'lyrics', []],
  [{ type: 'shape', role: 'scrim' }, 'lyrics', []],
  [{ type: 'shape', role: 'photo' }, 'image', ['Box is a media role with no fill.']],
  [{ role: 'timer', text: { content: '5:00' } }, 'blank', ['Box is a timer role with no live binding.']],
  [{ role: 'timer', text: { content: 'In {timers:one}' } }, 'blank', []],
])('checks the layer %j on a %s slide', (fields, designRole, messages) => {
  const layers = [{ id: 'l', type: 'text', name: 'Box', ...fields } as Layer]
  const { errors, warnings, notes } = validateThemeRoles([{ id: 's', name: 'One', designRole, layers }])
  expect([...errors, ...warnings, ...notes].map(({ message }) => message)).toEqual(messages)
})
