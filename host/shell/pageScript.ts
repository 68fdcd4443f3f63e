import { ownOrigin } from './addressServer.ts'
import { rewriteAddresses } from './pageAddressScript.ts'
import { installPageLink } from './pageLinkScript.ts'

/** What runs in every own page before its first script. */
export const pageScript = `(() => {
  const __name = (value) => value // Some builds wrap functions in it.
  const own = ${JSON.stringify(ownOrigin)};
  (${installPageLink.toString()})(own);
  (${rewriteAddresses.toString()})(own)
})()`
