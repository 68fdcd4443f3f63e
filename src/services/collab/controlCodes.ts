/*
 * Issues support codes and turns a good one into a grant of Control. A code carries its own claims
 * under a key that the host's attachment holds, and the attachment also keeps a record of each
 * code for use and revocation. Redeeming therefore first verifies the code and then consults the
 * record. Both paths wait for cryptography, so they ask afterwards whether the session is still
 * the same one before they change anything.
 */
import type { ControlAttachment } from './controlAttachment.ts'
import { auditAs, cancelRevocation, decide } from './controlGrants.ts'
import type { SupportCodeRecord } from './controlRecords.ts'
import {
  createCodeId,
  createSupportCodeKey,
  encodeSupportCode,
  expiryAfter,
  verifySupportCode,
  type SupportCodeClaims,
} from './supportCodes.ts'

export interface CodeOptions {
  durationMs: number
  singleUse: boolean
}
export interface RedemptionDecision {
  status: 'ok' | 'error'
  error?: string
  codeId?: string
}
/** A person mistypes a code now and then; a program that guesses doesn't get further than this. */
const wrongCodesAllowed = 10

/**
 * The list is copied as well, because redeeming appends to the live one and would alter a snapshot
 * already handed out.
 */
export const viewOfCode = (record: SupportCodeRecord): SupportCodeRecord => ({
  ...record,
  usedByPeerIds: [...record.usedByPeerIds],
})

export async function issueCode(
  attachment: ControlAttachment,
  { durationMs, singleUse }: CodeOptions,
  isCurrent: () => boolean,
): Promise<{ code: string; info: SupportCodeRecord }> {
  const stillCurrent = () => {
    if (!isCurrent()) throw new Error('Session ended while generating a support code.')
  }
  // The promise is stored, not the finished key, so two codes requested at the same moment share
  // one key. A second key would make the first code unverifiable.
  const key = await (attachment.codeKey ??= createSupportCodeKey())
  stillCurrent()
  const createdAt = Date.now()
  const claims: SupportCodeClaims = { codeId: createCodeId(), exp: expiryAfter(createdAt, durationMs), singleUse }
  const code = await encodeSupportCode(key, claims)
  // Checked again after the second wait, so that no code is recorded for a stay that has ended.
  stillCurrent()
  const { codeId, exp: expiresAt } = claims
  const record = { codeId, createdAt, expiresAt, singleUse, revoked: false, usedCount: 0, usedByPeerIds: [] }
  attachment.codes.set(codeId, record)
  auditAs(attachment, attachment.peerId, { event: 'generate-code', codeId })
  return { code, info: viewOfCode(record) }
}

interface Refusal {
  result: string
  error: string
}
const invalid = (result: string): Refusal => ({ result, error: 'Invalid support code.' })

/**
 * The order decides which message wins: a code both revoked and expired is reported as revoked. An
 * expiry equal to the present time still passes.
 */
function refusalOf(record: SupportCodeRecord | undefined, { exp, singleUse }: SupportCodeClaims): Refusal | null {
  if (!record) return invalid('unknown')
  if (record.revoked) return { result: 'revoked', error: 'This support code has been revoked.' }
  if (Date.now() > exp) return { result: 'expired', error: 'This support code has expired.' }
  if (singleUse && record.usedCount > 0) return { result: 'used', error: 'This support code has already been used.' }
  return null
}

/** Checks a code that a guest typed, and gives Control for a good one. */
export async function redeemCode(
  attachment: ControlAttachment,
  peerId: number,
  code: string,
  isCurrent: () => boolean,
): Promise<RedemptionDecision> {
  const { codes, wrongCodes } = attachment
  const audit = (result: string, codeId?: string) =>
    auditAs(attachment, peerId, { event: 'redeem-code', peerId, result, ...(codeId && { codeId }) })
  const refuse = ({ result, error }: Refusal, codeId?: string): RedemptionDecision => {
    audit(result, codeId)
    return { status: 'error', error }
  }
  const isBlocked = () => (wrongCodes.get(peerId) ?? 0) >= wrongCodesAllowed
  // Returns before the counter is touched. A blocked peer gets the same words as for a wrong code;
  // only the audit tells more about refusals.
  if (!attachment.codeKey || isBlocked()) return refuse(invalid('invalid'))
  // Counted before the check: many tries at once must not get past the limit.
  wrongCodes.set(peerId, (wrongCodes.get(peerId) ?? 0) + 1)
  const verdict = await verifySupportCode(await attachment.codeKey, code)
  // Says nothing to the audit and grants nothing, since the attachment is no longer the one in
  // use.
  if (!isCurrent()) return { status: 'error', error: 'Session ended.' }
  // The try stays counted here, for a malformed code as for a tampered one.
  if (!verdict.ok) return refuse(invalid(verdict.reason === 'tampered' ? 'invalid' : 'malformed'))
  // An old code that was genuine once must not buy new guesses.
  wrongCodes.set(peerId, wrongCodes.get(peerId)! - 1)
  const { claims } = verdict
  const record = codes.get(claims.codeId)
  const refusal = refusalOf(record, claims)
  if (refusal || !record) return refuse(refusal ?? invalid('unknown'), claims.codeId)
  // Nothing is awaited between the check of the record and this line, so two simultaneous tries
  // can't both use a single-use code.
  record.usedCount++
  // One entry for each redemption: a peer who redeems a reusable code twice is listed twice.
  record.usedByPeerIds.push(peerId)
  // A pending removal from an earlier disconnection would otherwise take the new grant away.
  cancelRevocation(attachment, peerId)
  decide(attachment, peerId, { state: 'granted', tier: 'support-code', codeId: record.codeId })
  audit('ok', record.codeId)
  return { status: 'ok', codeId: record.codeId }
}

export function revokeGrantsOfCode(attachment: ControlAttachment, codeId: string): void {
  // Only grants still tied to this code match. A later approval by the host carries no code id and
  // is left alone.
  const granted = [...attachment.decisions.values()].filter(
    (record) => record.state === 'granted' && record.codeId === codeId,
  )
  if (!granted.length) return
  // One transaction, so the guests receive all the revocations together.
  attachment.doc.transact(() => {
    for (const { peerId } of granted) {
      cancelRevocation(attachment, peerId)
      decide(attachment, peerId, { state: 'revoked' })
    }
  })
  auditAs(attachment, attachment.peerId, { event: 'revoke-all-code-grants', codeId, count: granted.length })
}
