import { generateUuid } from '../../model/ids.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'

export type UsageConsent = 'undecided' | 'yes' | 'no'
const consentKey = 'hesk-editor-usage-consent'
const identifierKey = 'hesk-editor-anonymous-id'

export const getUsageConsent = (): UsageConsent => readLocal<UsageConsent>(consentKey) ?? 'undecided'
export const setUsageConsent = (isGiven: boolean): void => void writeLocal(consentKey, isGiven ? 'yes' : 'no')

let identifier: string | null = null
/** Tells two installations apart, and nothing about who uses them. */
export function getAnonymousId(): string {
  identifier ??= readLocal<string>(identifierKey)
  if (!identifier) {
    identifier = generateUuid()
    writeLocal(identifierKey, identifier)
  }
  return identifier
}
