import { afterEach, expect, it, vi } from 'vitest'
import { openWebAddress } from './openWebAddress.ts'

afterEach(() => void vi.unstubAllGlobals())

it('hands web pages to the host, and mail and messages on as links, which the host lets out', () => {
  const opened: string[] = []
  const note = (road: string) => (address: string) => void opened.push(`${road} ${address}`)
  vi.stubGlobal('desktopAPI', { openExternal: note('host') })
  vi.stubGlobal('window', { open: note('link') })
  for (const address of ['https://church.org/a', 'mailto:?body=b', 'sms:?&body=c']) openWebAddress(address)
  expect(opened).toEqual(['host https://church.org/a', 'link mailto:?body=b', 'link sms:?&body=c'])
})
