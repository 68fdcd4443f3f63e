import { expect, it } from 'vitest'
import { applyFullScreenGame } from '../../content/games/gameLayers.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { pourSubmission } from './submissionSlides.ts'

it('makes a game slide whose poster makes way for the game, and whose join card for the play', async () => {
  openSlides([slideOf('first', { 'en.hd': [] })])
  const game = { gameId: 'rope-pull', settings: { teams: ['North', 'South'] } }
  const empty = { content: {}, media: {}, addedFields: [], themeId: null }
  const [slide] = (await pourSubmission({ ...empty, role: 'game', options: { game }, formatIds: ['hd'] })).slides
  expect(slide).toMatchObject({ name: 'Rope Pull', game })
  const { layers } = slide!
  expect(layers.find(({ role }) => role === 'heading')?.text?.content).toBe('Rope Pull')
  expect(layers.map(({ name }) => name)).toEqual(expect.arrayContaining(['Poster', 'Join QR']))

  const state = { layers, width: 1920, height: 1080, slideKey: 'one' } as SlideRenderState
  const namesIn = (phase: string) => applyFullScreenGame(state, 'rope-pull@1', phase).layers.map(({ name }) => name)
  expect(namesIn('lobby')).toContain('Join QR')
  expect(namesIn('lobby')).not.toContain('Poster')
  expect(namesIn('pulling').at(-1)).toBe('Game (full screen)')
})
