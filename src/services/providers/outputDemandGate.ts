/** The providers that have work to do only while somebody sees their values. */
export const demandKinds = ['clock', 'timer', 'playback'] as const
export type DemandKind = (typeof demandKinds)[number]
export const isDemandKind = (providerId: string): providerId is DemandKind =>
  demandKinds.includes(providerId as DemandKind)

interface GateState {
  ovcWorkspace: { destinations: readonly { id: string; kind: string; status: string }[] } | null
}
interface GateStore {
  getState(): GateState
  subscribe(listener: () => void): () => void
}
const REPAINT_AFTER_MS = 50

export class OutputDemandGate {
  private store: GateStore | null = null
  private readonly demand = new Map<string, ReadonlySet<DemandKind>>()
  private readonly holds = new Set<{ kind: DemandKind }>()
  private readonly listeners = new Set<() => void>()
  private readonly painters = new Set<() => void>()
  private repaintTimer: ReturnType<typeof setTimeout> | null = null

  attachStore(store: GateStore): void {
    if (this.store) return
    this.store = store
    let [workspace, armedKey] = [store.getState().ovcWorkspace, this.armedIds().join('|')]
    store.subscribe(() => {
      if (store.getState().ovcWorkspace === workspace) return
      const before = armedKey
      ;[workspace, armedKey] = [store.getState().ovcWorkspace, this.armedIds().join('|')]
      if (armedKey !== before) this.tell()
    })
  }
  private armedIds = (): string[] =>
    (this.store?.getState().ovcWorkspace?.destinations ?? [])
      .filter(({ status, kind }) => status === 'armed' && kind !== 'broadcast')
      .map(({ id }) => id)
      .sort()
  private tell(): void {
    for (const listener of Array.from(this.listeners)) listener()
  }

  reportOutputDemand(outputId: string, kinds: ReadonlySet<DemandKind>): void {
    const before = this.demand.get(outputId) ?? new Set()
    if (before.size === kinds.size && [...kinds].every((kind) => before.has(kind))) return
    this.demand.set(outputId, new Set(kinds))
    this.tell()
  }
  /** For a screen of the editor that shows such values itself. Answers the end of it. */
  holdDemand(kind: DemandKind): () => void {
    const hold = { kind }
    this.holds.add(hold)
    this.tell()
    return () => {
      if (this.holds.delete(hold)) this.tell()
    }
  }
  hasDemand = (kind: DemandKind): boolean =>
    [...this.holds].some((hold) => hold.kind === kind) || this.armedIds().some((id) => this.demand.get(id)?.has(kind))
  subscribeGate(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** For whoever draws live values: once for all the changes of a moment. */
  onRepaint(paint: () => void): () => void {
    this.painters.add(paint)
    return () => void this.painters.delete(paint)
  }
  requestRepaint(): void {
    if (!this.painters.size) return
    this.repaintTimer ??= setTimeout(() => {
      this.repaintTimer = null
      for (const paint of Array.from(this.painters)) paint()
    }, REPAINT_AFTER_MS)
  }
  cancelPendingRepaint(): void {
    if (this.repaintTimer) clearTimeout(this.repaintTimer)
    this.repaintTimer = null
  }
}

export const outputDemandGate = new OutputDemandGate()
