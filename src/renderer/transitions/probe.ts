import { Graphics, Text } from 'pixi.js'
import type { RenderEngine } from '../engine/RenderEngine.ts'

interface Probe {
  probeText: Text
  probePlate: Graphics
}
const probes = new WeakMap<RenderEngine, Probe>()

function createProbe(text: string, { width, height }: { width: number; height: number }): Probe {
  const fontSize = Math.max(18, Math.round(height / 28))
  const style = { fontFamily: 'monospace', fontWeight: '700', fill: '#00ff66', fontSize } as const
  const label = new Text({ text, style, position: { x: 24, y: 18 } })
  const plate = new Graphics({ label: 'freeze-probe-plate' })
    .rect(0, 0, Math.round(width * 0.62), Math.round(label.height) + 36)
    .fill({ color: '#000000', alpha: 0.55 })
  return { probeText: label, probePlate: plate }
}

/** A line of figures above everything, for whoever looks for a stalled output. */
export function setProbeText(engine: RenderEngine, text: string | null): void {
  const { app } = engine
  let probe = probes.get(engine)
  if (probe?.probeText.destroyed) probe = undefined
  if (text === null || !app) {
    engine.garbage.discard(probe?.probeText)
    engine.garbage.discard(probe?.probePlate)
    probes.delete(engine)
    return
  }
  probe ??= createProbe(text, app.renderer.screen)
  probes.set(engine, probe)
  if (probe.probeText.text !== text) probe.probeText.text = text
  if (app.stage.children.at(-1) !== probe.probeText) app.stage.addChild(probe.probePlate, probe.probeText)
}
