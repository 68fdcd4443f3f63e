import { createFill } from '../../fills/createFill.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import type { HeskSlide } from '../../model/records.ts'
import { findCrowdGame, gameOfSlide, type CrowdGame, type SlideGame } from './catalogue.ts'
import { normalizeGameSettings } from './gameSettings.ts'
import { roleOfLayer } from '../pour/roles.ts'
import { resolveTextContent } from '../../text/resolveText.ts'

export const LOBBY = 'lobby'
const isOfSlide = ({ tier = 'slide' }: Layer) => tier === 'slide'
const isGameArea = (layer: Layer) => layer.role === 'game' && isOfSlide(layer)

/** The game's colour in its area, with a few rings of light that every game has in places of its own. */
export function withGamePoster(layers: Layer[], { id, color }: CrowdGame): Layer[] {
  const area = layers.find(isGameArea)
  if (!area?.shape) return layers
  const rings = [0.5, 0.3, 0.18].map((share, at): Layer => {
    const side = share * Math.min(area.width, area.height)
    const [across = 0, down = 0] = [at, at + 3].map((letter) => ((id.charCodeAt(letter) * 37) % 100) / 100)
    const place = { x: area.x + across * (area.width - side), y: area.y + down * (area.height - side) }
    const ring = createShapeLayer(0, 0, 'ellipse', [], '#ffffff')
    return {
      ...ring,
      ...place,
      name: 'Poster',
      width: side,
      height: side,
      opacity: 0.12,
      zIndex: area.zIndex,
      gameOverlay: 'poster',
    }
  })
  const painted = { ...area, shape: { ...area.shape, fills: [createFill('color', { color })] } }
  return layers.flatMap((layer) => (layer === area ? [painted, ...rings] : layer))
}

/** What changes on a slide that is to start this game. Its design stays, and so do words of somebody's own. */
export function switchSlideGame(
  slide: HeskSlide,
  { gameId, settings }: SlideGame,
): Pick<HeskSlide, 'game' | 'name' | 'variants'> {
  const [before, next] = [gameOfSlide(slide)?.gameId, findCrowdGame(gameId)]
  const game = { gameId, settings: next ? normalizeGameSettings(next.fields, settings) : settings }
  if (!next || !before || before === gameId) return { game, name: slide.name, variants: slide.variants }
  const oldName = findCrowdGame(before)?.name
  const retitled = (layer: Layer): Layer =>
    roleOfLayer(layer) === 'heading' && layer.text && resolveTextContent(layer.text.content) === oldName
      ? { ...layer, text: { ...layer.text, content: next.name } }
      : layer
  const variants = Object.entries(slide.variants).map(([key, variant]) => {
    const kept = variant.layers.filter(({ gameOverlay }) => gameOverlay !== 'poster').map(retitled)
    return [key, { ...variant, layers: withGamePoster(kept, next) }] as const
  })
  return { game, name: slide.name === oldName ? next.name : slide.name, variants: Object.fromEntries(variants) }
}

function buildGamePlateLayer(
  { width, height }: SlideRenderState,
  source: string,
  place: Pick<Layer, 'id' | 'zIndex'>,
): Layer {
  const { id, zIndex } = place
  const video = { fit: 'contain', muted: true, liveInput: { protocol: 'game', source } }
  const fills = [
    { ...createFill('color', { color: '#000000' }), id: `${id}-plate` },
    { ...createFill('video', { video }), id: `${id}-game` },
  ]
  const plate = createShapeLayer(0, 0, 'rect')
  return {
    ...plate,
    id,
    zIndex,
    name: 'Game (full screen)',
    x: 0,
    y: 0,
    width,
    height,
    shape: { ...plate.shape!, fills },
  }
}

/** The running game takes its poster's place. Once it is played, the join card makes way too. */
export function applyFullScreenGame(state: SlideRenderState, source: string, phase: string): SlideRenderState {
  const layers = state.layers
    .filter(({ gameOverlay }) => gameOverlay !== 'poster')
    .toSorted((a, b) => a.zIndex - b.zIndex)
  const at = layers.findIndex(isGameArea)
  if (at < 0) {
    const zIndex = Math.max(0, ...layers.map((layer) => layer.zIndex)) + 1
    return { ...state, layers: [...layers, buildGamePlateLayer(state, source, { id: 'crowd-game', zIndex })] }
  }
  const hasMarks = layers.some(({ gameOverlay }) => gameOverlay)
  const makesWay = (layer: Layer) => phase !== LOBBY && isOfSlide(layer) && (!hasMarks || !!layer.gameOverlay)
  const above = layers.slice(at + 1).filter((layer) => !isGameArea(layer))
  const plate = buildGamePlateLayer(state, source, layers[at]!)
  return {
    ...state,
    layers: [...layers.slice(0, at), plate, ...above.filter((layer) => !makesWay(layer))],
    ...(above.some(makesWay) && { slideKey: `${state.slideKey}:playing` }),
  }
}
