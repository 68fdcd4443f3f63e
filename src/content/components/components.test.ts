import { expect, it } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { formatVariableValue } from '../../text/formatVariableValue.ts'
import { bindingOf } from '../pour/pourItem.ts'
import { applyOptionButtonStyle, buildVoteButton, readOptionButtonStyle } from './buttonStyle.ts'
import { buildComponentGroupLayers, resolveBindingSuggestion } from './componentGroup.ts'
import { findComponentPreset } from './presets.ts'
import { relayoutComponentGroup } from './question.ts'
import { chooseComponentLayout } from './questionSlots.ts'

const wide = { width: 1920, height: 1080 }
const build = (id: string, canvas = wide) => buildComponentGroupLayers(findComponentPreset(id, canvas)!, canvas)
const named = (layers: Layer[], name: string) => layers.find((layer) => layer.name === name)!

it.each([
  [400, 400, {}, 'full'],
  [1080, 1920, {}, 'phone'],
  [1920, 360, { canvas: wide }, 'lower-third'],
  [640, 1080, { canvas: wide }, 'side-third'],
  [1900, 1000, { remembered: 'lower-third' }, 'full'],
  [2000, 1000, { remembered: 'lower-third' }, 'lower-third'],
  [1920, 360, { canvas: wide, formatId: 'stage' }, 'stage'],
  [1920, 360, { formatId: 'stage', layoutId: 'phone' }, 'phone'],
])('gives a question of %i by %i with %j the layout %s', (width, height, hints, layout) => {
  expect(chooseComponentLayout({ width, height }, hints)).toBe(layout)
})

it('lays a question out anew: its words stay, a lost part comes back, a foreign layer moves along', () => {
  const [group, ...built] = build('ov-poll')
  const question = named(built, 'Question')
  question.text!.content = 'Who built the ark?'
  named(built, 'Tally B').text!['dataBinding'] = bindingOf(named(built, 'Tally A'))
  const foreign = { ...question, id: 'note', name: 'Note', componentChildRole: '', x: 10, y: 20 }
  const children = [...built.filter(({ name }) => name !== 'Countdown'), foreign]
  const strip = { x: 0, y: 720, width: 1920, height: 360 }
  const laid = relayoutComponentGroup(group!, children, strip, { canvas: wide })
  expect(laid.group).toMatchObject({ ...strip, group: { componentLayout: 'lower-third' } })
  expect(laid.children.map(({ name }) => name)).toEqual([...built.map(({ name }) => name), 'Note'])
  expect(laid.children[0]).toMatchObject({ id: question.id, y: 752, text: { content: 'Who built the ark?' } })
  expect(laid.children[1]!.parentId).toBe(group!.id)
  expect(named(laid.children, 'Tally B')).toMatchObject({ id: named(built, 'Tally B').id, visible: false })
  expect(named(laid.children, 'Note')).toMatchObject({ x: 10, y: 740 })
})

it('styles every answer button alike, and nothing else', () => {
  const children = [...build('ov-trivia'), buildVoteButton('Pass', 'e', { x: 0, y: 0, width: 200, height: 80 })]
  const changes = { fill: '#ff0000', strokeWidth: 0, followTheme: false }
  const styled = applyOptionButtonStyle(children, changes)
  const changed = styled.filter((layer, index) => layer !== children[index])
  expect(changed.map((layer) => readOptionButtonStyle([layer]))).toEqual(
    Array(5).fill({ ...readOptionButtonStyle([]), ...changes }),
  )
})

it('shrinks a fixed component into a smaller canvas, and never enlarges one', () => {
  const large = findComponentPreset('ov-standings-generated', { width: 2400, height: 1200 })!
  const [group, title] = buildComponentGroupLayers(large, wide, { fitToCanvas: true })
  expect(group).toMatchObject({ x: 0, y: 60, width: 1920, height: 960 })
  expect(title).toMatchObject({ y: 60, height: 115, text: { fontSize: 48 } })
  const [small] = buildComponentGroupLayers(large, { width: 4800, height: 2400 }, { fitToCanvas: true })
  expect(small).toMatchObject({ x: 1200, width: 2400 })
})

it.each([wide, { width: 1080, height: 1920 }])('shows ten ranks and three climbers within %j', (canvas) => {
  const layers = build('ov-leaderboard', canvas)
  const bound = layers.flatMap((layer) => /\{orvane\.(\w+)\.name\}/.exec(bindingOf(layer)?.template ?? '')?.[1] ?? [])
  expect(new Set(bound).size).toBe(13)
  expect(
    layers.filter(({ x, y, width, height }) => x + width > canvas.width || y + height > canvas.height + 1),
  ).toEqual([])
})

it('binds a suggestion for a share of votes to the poll, before any other number', () => {
  const tally = named(build('ov-poll'), 'Tally A')
  tally.text!['dataBinding'] = { template: '', bindSuggestion: { shape: 'number', kind: 'poll-percent' } }
  const providers = [
    { id: 'timer', variables: [{ id: 'left', shape: 'number', priority: 1009 }] },
    { id: 'orvane', variables: [{ id: 'poll.percent.c', shape: 'number', priority: 10 }] },
  ]
  expect(bindingOf(resolveBindingSuggestion(tally, providers))).toEqual({ template: '{orvane.poll.percent.c}' })
})

it.each([
  [59.9, 'countdown', '0:59'],
  [-5, 'countdown', '0:00'],
  [90_000, 'relative', 'in 2 min'],
  [-90_000, 'relative', '1 min ago'],
  [-20_000, 'relative', 'just now'],
  ['12.5', 'currency', '$12.50'],
  ['abc', 'currency', 'abc'],
  ['', 'currency', ''],
  [112, 'ordinal', '112th'],
  [22, 'ordinal', '22nd'],
  ['007', 'constructor', '007'],
])('shows %j as %s: %s', (value, kind, text) => {
  expect(formatVariableValue(value, kind, { locale: 'en-US', nowMs: 0 })).toBe(text)
})
