import { ownOrigin } from './addressServer.ts'
import { rewriteAddresses } from './pageAddressScript.ts'
import { keepBrowserOut, showIcon } from './pageGuardScript.ts'
import { installPageLink } from './pageLinkScript.ts'
import { programIconAddress } from './programIcon.ts'

/**
 * A call of this function as text, to be run inside a page. The function may use nothing from outside itself.
 * Some builds wrap the functions in it into `__name`.
 */
export const asPageScript = <Values extends unknown[]>(
  run: (...values: Values) => unknown,
  ...values: Values
): string => `((__name) => (${run.toString()})(...${JSON.stringify(values)}))((value) => value)`

/** What runs in every outside page before its first script. */
export const guardScript = asPageScript(keepBrowserOut)

const dressScript = `${guardScript}; ${asPageScript(showIcon, programIconAddress)}`
/** What runs in every own page before its first script. */
export const pageScript = `${dressScript}; ${asPageScript(installPageLink, ownOrigin)}; ${asPageScript(rewriteAddresses, ownOrigin)}`
