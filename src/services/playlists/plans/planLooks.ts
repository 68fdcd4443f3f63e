import { readSettingsFile, writeSettingsFile } from '../../app/settingsFiles.ts'
import type { PlanItem } from '../../planningCenter/records.ts'
import { withKeyLock } from '../../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../../projectFolder/project/swatchesFile.ts'
import { parseRecord } from '../../projectFolder/storage/readRecord.ts'

/** A plan as somebody last saw it. */
export interface PlanSnapshot {
  /** Milliseconds since the epoch. */
  lookedAt: number
  items: { pcoItemId: string; title: string; lengthSec?: number; notes?: string }[]
}
export interface PlanChange {
  pcoItemId: string
  title: string
  kind: 'added' | 'changed' | 'removed'
  changedFields?: ('title' | 'length' | 'notes')[]
}

const fileName = 'plan-snapshots.json'
const maxPlans = 100

const toSeen = ({ id, title, length, description }: PlanItem): PlanSnapshot['items'][number] => ({
  pcoItemId: id,
  title,
  lengthSec: length || undefined,
  notes: description || undefined,
})

export function changesSince(snapshot: PlanSnapshot | undefined, items: readonly PlanItem[]): PlanChange[] {
  if (!Array.isArray(snapshot?.items)) return []
  const gone = new Map(snapshot.items.map((item) => [item.pcoItemId, item]))
  const changes = items.map(toSeen).flatMap(({ pcoItemId, title, lengthSec, notes }): PlanChange[] => {
    const before = gone.get(pcoItemId)
    if (!before) return [{ pcoItemId, title, kind: 'added' }]
    gone.delete(pcoItemId)
    const differs = {
      title: before.title !== title,
      length: before.lengthSec !== lengthSec,
      notes: before.notes !== notes,
    }
    const changedFields = (['title', 'length', 'notes'] as const).filter((field) => differs[field])
    return changedFields.length ? [{ pcoItemId, title, kind: 'changed', changedFields }] : []
  })
  return [
    ...changes,
    ...[...gone.values()].map(({ pcoItemId, title }) => ({ pcoItemId, title, kind: 'removed' as const })),
  ]
}

/** Keeps what is seen now, and answers what was seen the time before. */
export const noteLook = (planId: string, items: readonly PlanItem[]): Promise<PlanSnapshot | undefined> =>
  withKeyLock(fileName, async () => {
    const bytes = await readSettingsFile(fileName)
    const stored = bytes ? parseRecord<{ plans?: Record<string, PlanSnapshot> }>(bytes) : {}
    if (!stored) throw new UnreadableFileError(fileName)
    const plans = new Map(Object.entries(stored.plans ?? {}))
    const before = plans.get(planId)
    plans.set(planId, { lookedAt: Date.now(), items: items.map(toSeen) })
    const newest = [...plans].sort(([, a], [, b]) => b.lookedAt - a.lookedAt).slice(0, maxPlans)
    await writeSettingsFile(fileName, { ...stored, plans: Object.fromEntries(newest) })
    return before
  })

export async function lastLookAt(planId: string): Promise<number | undefined> {
  const bytes = await readSettingsFile(fileName)
  return bytes ? parseRecord<{ plans?: Record<string, PlanSnapshot> }>(bytes)?.plans?.[planId]?.lookedAt : undefined
}
