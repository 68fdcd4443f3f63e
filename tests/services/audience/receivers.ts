import type { DeliveredFont, SnapshotLayer, SnapshotVariant } from '../../../src/services/orvane/snapshot/records.ts'
import { allLayersOf, findVariant } from '../../../src/services/orvane/snapshot/variants.ts'
import type { Session } from './Session.ts'

/** What a receiver has before it. */
export interface Shown {
  slideId: string
  buildStep: number | undefined
  tier: string | undefined
  /** Of its slide and its overlays, as far as they are built. */
  words: string[]
  /** Each was fetched. */
  addresses: string[]
}
export interface Device {
  deviceId: string
  screenName: string
  sessionId?: string
  presentationIds: string[]
  screenSet?:
    | { slideId: string; variants: Record<string, SnapshotVariant>; fonts?: DeliveredFont[]; buildStep?: number }
    | undefined
}

/** Fails for an address of the operator's computer, anywhere in what was sent, and for one at which nothing lies. */
export async function fetchAddressesIn(sent: unknown, needed: unknown = sent): Promise<string[]> {
  const local = /"(?:hesk-asset|blob|file|data):[^"]{0,80}|"\/tmp\/[^"]*/.exec(JSON.stringify(sent))
  if (local) throw new Error(`A local address was sent: ${local[0]}`)
  const addresses = [...new Set(JSON.stringify(needed).match(/(?<="(?:src|url)":")[^"]*/g) ?? [])]
  for (const address of addresses)
    if (!(await fetch(address, { method: 'HEAD' })).ok) throw new Error(`Nothing lies at ${address}`)
  return addresses
}

function wordsOf(variant: SnapshotVariant | undefined, step = Infinity): string[] {
  const isShown = (layer: SnapshotLayer) =>
    layer.visible !== false && ((layer as { buildStep?: number }).buildStep ?? 0) <= step
  const texts = variant
    ? allLayersOf(variant)
        .filter(isShown)
        .map(({ text }) => text?.content)
    : []
  return [variant?.textContent, ...texts].filter((text): text is string => typeof text === 'string' && text !== '')
}

async function showSession(session: Session, formatId: string): Promise<Shown> {
  const { endCard } = session.ending
  const isOver = session.record.status === 'ended'
  const snapshot = endCard?.snapshot ?? session.snapshot
  const { slideId = '', variantId = '', buildStep } = (isOver ? endCard?.pointers[0] : session.pointers[formatId]) ?? {}
  const variant = findVariant(snapshot, slideId, variantId)
  const overlays = (isOver ? [] : session.overlays).map((id) => findVariant(snapshot, id, `en.${formatId}.main`))
  const addresses = await fetchAddressesIn(snapshot, [variant, overlays, snapshot.fonts])
  return {
    slideId,
    buildStep,
    tier: variant?.deliveryTier,
    words: [...wordsOf(variant, buildStep), ...overlays.flatMap((one) => wordsOf(one))],
    addresses,
  }
}

/** Somebody in the room, with the session open on a phone. */
export function joinWithPhone(session: Session, name: string) {
  const player = { id: crypto.randomUUID(), name }
  session.players.set(player.id, player)
  session.tell('state', { type: 'receivers', receivers: session.receivers() })
  return {
    shows: () => showSession(session, session.snapshot.phoneFormatId),
    chat: (text: string) => session.chatFrom(player, text),
    vote: (choice: string) => session.vote(player, choice),
    react: (emoji: string) =>
      session.tell('session', { type: 'reaction', reaction: { from: player.id, at: session.now(), emoji } }),
    askForLanguage: (language: string) => session.tell('state', { type: 'language-requested', language }),
    ask(text: string): void {
      session.questions.push({
        eventId: crypto.randomUUID(),
        playerId: player.id,
        displayName: name,
        text,
        status: 'pending',
        submittedAt: session.now(),
      })
    },
    /** Fills in the form that is open, field by field. */
    submit(...values: string[]): void {
      const [formId, { fields }] = [...session.forms][0]!
      session.submissions.push({
        id: crypto.randomUUID(),
        formId,
        submittedAt: session.now(),
        fields: fields.map(({ label }, index) => ({ label, value: values[index] })),
      })
    },
  }
}

/** A television that is paired with the account. */
export function createScreen(device: Device, sessions: ReadonlyMap<string, Session>) {
  const session = () => sessions.get(device.sessionId ?? '')!
  return {
    device,
    async shows(): Promise<Shown> {
      const set = device.screenSet
      if (!set) return showSession(session(), 'hd')
      const [variant] = Object.values(set.variants)
      return {
        slideId: set.slideId,
        buildStep: set.buildStep,
        tier: variant?.deliveryTier,
        words: wordsOf(variant, set.buildStep),
        addresses: await fetchAddressesIn(set),
      }
    },
    /** Fetches all that the manifest lists, and says so. */
    async preload(): Promise<void> {
      const { manifest, manifestVersion, reports } = session()
      const assets = manifest!.assets.map(({ sha256, url }) => ({ key: sha256 ?? url, state: 'staged' }))
      await fetchAddressesIn(manifest)
      reports.set(device.deviceId, {
        name: device.screenName,
        manifestVersion,
        total: assets.length,
        ready: assets.length,
        currentDeckReady: true,
        assets,
      })
      session().tell('state', { type: 'readiness-changed' })
    },
  }
}
