import type { SlideRenderState } from '../../../layers/renderState.ts'
import { isPlayableTextBuild, resolveTextBuild, textBuildRequestFor } from '../../../motion/resolveTextBuild.ts'
import { numberOr } from '../../../motion/resolveTransition.ts'
import { findTransitionPreset } from '../../../motion/transitionPresets.ts'
import type { EngineRef } from '../engineScene.ts'
import type { BuildStage } from './buildEntry.ts'
import { BuildStepEngine } from './BuildStepEngine.ts'

export type BuildState = Pick<SlideRenderState, 'slideKey' | 'textBuild' | 'buildStep' | 'layers'>
export interface BuildDriverOptions {
  scene?: string
  /** For overlays, of which one comes while another stays. */
  onlyNewLayers?: boolean
  now: () => number
}

const stageOf = (engine: EngineRef, scene: string | undefined): BuildStage => ({
  targetsOf: (key) => engine.current?.getTextBuildTargets(key, scene) ?? null,
  pose: (key, index, pose, motion) => engine.current?.setTextBuildTransform(key, index, pose, scene, motion) ?? false,
  reset: (key) => engine.current?.resetTextBuildTransforms(key, scene),
  settle: (key, mix) => engine.current?.setTextBuildSettle(key, mix, scene) ?? false,
  fadeRetired: (generation, alpha) => engine.current?.setRetiredTextAlpha(generation, alpha, scene),
  endRetired: (generation) => engine.current?.endRetiredText(generation, scene),
})

/** How long after the old words begin to leave the new ones come; null when the old go with their picture. */
function overlapOf({ motion }: SlideRenderState): number | null {
  const overlapMs = numberOr(motion.params?.['overlapMs'], null)
  return overlapMs === null || findTransitionPreset(motion.preset).recede ? null : Math.max(0, overlapMs)
}

/** Joins one scene and the states that it shows to the builds of its texts. */
class TextBuildDriver {
  private readonly engine: EngineRef
  private readonly options: BuildDriverOptions
  private readonly builds: BuildStepEngine
  private comingKey: string | null = null
  private shown: BuildState | null = null
  private leave: SlideRenderState['overlayLeave']
  private overlapMs = 0
  private heldAt: number | null = null
  private heldForMs = 0

  constructor(engine: EngineRef, options: BuildDriverOptions) {
    this.engine = engine
    this.options = options
    this.builds = new BuildStepEngine(stageOf(engine, options.scene), this.now)
  }
  private now = (): number => (this.heldAt ?? this.options.now()) - this.heldForMs
  isMoving = (): boolean => this.builds.isMoving()
  motionTick = (): number => this.builds.tick(this.now())

  onBeforeRender({ slideKey, textBuild }: BuildState): void {
    const { scene, onlyNewLayers } = this.options
    this.engine.current?.setTextBuildRequest(textBuildRequestFor(textBuild), scene)
    if (slideKey !== this.comingKey && !onlyNewLayers) this.engine.current?.clearTextBuildSettled(scene)
    this.comingKey = slideKey
  }

  /** Before the old slide's picture is frozen. */
  onBeforeCapture(state: SlideRenderState): void {
    const { shown } = this
    if (!shown || shown.slideKey === state.slideKey) return
    this.builds.supersedeRetiring()
    const overlapMs = overlapOf(state)
    const bandBuild = isPlayableTextBuild(shown.textBuild) ? shown.textBuild : resolveTextBuild({})
    const leaving = { bandBuild, layers: shown.layers }
    const retired = overlapMs === null ? null : this.engine.current?.retireTextBuildLayers(leaving, this.options.scene)
    if (retired) this.builds.retire(retired, bandBuild)
    this.overlapMs = overlapMs ?? 0
  }

  /** Before the first paint, or the room would see the words standing for one frame. */
  onAfterRender(state: BuildState): void {
    const { builds, shown } = this
    const { slideKey, textBuild, buildStep = Infinity } = state
    const ids = this.engine.current?.listTextBuildLayers(this.options.scene) ?? []
    this.shown = state
    if (this.options.onlyNewLayers) builds.beginNew(ids, textBuild)
    else if (slideKey !== shown?.slideKey) this.beginSlide(ids, state)
    else builds.beginStep(ids, textBuild, buildStep > (shown.buildStep ?? Infinity))
    this.applyLeave()
    // Texts that were laid out anew stand at rest until they are posed again.
    this.motionTick()
  }
  private beginSlide(ids: string[], { textBuild }: BuildState): void {
    this.builds.begin(ids, textBuild, this.builds.beginOverlap() ? this.overlapMs : 0)
  }

  /** Builds stand still until what it answers is called: a slow first paint must not eat their beginning. */
  hold(): () => void {
    const heldAt = (this.heldAt ??= this.options.now())
    return () => {
      if (this.heldAt !== heldAt) return
      this.heldForMs += Math.max(0, this.options.now() - heldAt)
      this.heldAt = null
    }
  }

  onLeave(leave: SlideRenderState['overlayLeave'], { waits = false } = {}): void {
    this.leave = leave
    if (!waits) this.applyLeave()
  }
  private applyLeave(): void {
    const toOwnClock = (hostMs: number) => this.now() - Math.max(0, Date.now() - hostMs)
    const starts = (this.leave?.entries ?? []).flatMap(({ layerIds, startAtHostMs }) =>
      layerIds.map((id) => [id, toOwnClock(startAtHostMs)] as const),
    )
    this.builds.setLeave(new Map(starts), this.shown?.textBuild)
  }

  stop(): void {
    this.builds.stop()
    this.engine.current?.clearRetiredText(this.options.scene)
    this.comingKey = this.shown = this.heldAt = null
    this.leave = undefined
  }
}

export const createTextBuildDriver = (engine: EngineRef, options: BuildDriverOptions): TextBuildDriver =>
  new TextBuildDriver(engine, options)
