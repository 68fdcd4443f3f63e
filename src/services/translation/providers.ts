import { backendBase } from '../app/makerServices.ts'
import type { TranslationProvider, TranslationRequest, TranslationResult } from './TranslationRegistry.ts'

const setting = (value: unknown): string => (typeof value === 'string' ? value.replace(/\/+$/, '') : '')

/** Addresses and keys of a deployment. Tests point them at a server of their own. */
export const translationSettings = {
  myMemoryHost: setting(import.meta.env?.VITE_MYMEMORY_ADDRESS) || 'https://api.mymemory.translated.net',
  /** Without an address that service isn't asked. */
  libreTranslateHost: setting(import.meta.env?.VITE_LIBRETRANSLATE_ADDRESS),
  libreTranslateKey: setting(import.meta.env?.VITE_LIBRETRANSLATE_KEY),
  /** A service that hangs must not keep the others from being asked. */
  timeoutMs: 20_000,
}

type Ask = (request: TranslationRequest) => Promise<Omit<TranslationResult, 'providerId'>>
const provider = (id: string, ask: Ask): TranslationProvider => ({
  id,
  translate: async (request) => {
    const { text, from, to } = request
    if (from === to || !text.trim()) return { translated: text, confidence: 1, providerId: id }
    return { ...(await ask(request)), providerId: id }
  },
})

async function askService<Answer>(name: string, address: string, options: RequestInit = {}): Promise<Answer> {
  const answer = await fetch(address, { ...options, signal: AbortSignal.timeout(translationSettings.timeoutMs) })
  if (!answer.ok) throw new Error(`${name} API error: ${answer.status}`)
  return (await answer.json()) as Answer
}
const postJson = (body: object, headers: Record<string, string> = {}): RequestInit => ({
  method: 'POST',
  headers: { 'Content-Type': 'application/json', ...headers },
  body: JSON.stringify(body),
})

interface MyMemoryAnswer {
  responseStatus?: number | string
  responseDetails?: string
  responseData?: { translatedText?: string; match?: unknown }
}
/** It knows Chinese by its scripts only. */
const myMemoryCode = (code: string) => (code === 'zh' ? 'zh-CN' : code)

export const myMemory = provider('mymemory', async ({ text, from, to }) => {
  const query = new URLSearchParams({ q: text, langpair: `${myMemoryCode(from)}|${myMemoryCode(to)}` })
  const address = `${translationSettings.myMemoryHost}/get?${query}`
  const answer = await askService<MyMemoryAnswer>('MyMemory', address)
  const { responseStatus, responseDetails, responseData } = answer
  const translated = responseData?.translatedText
  if (Number(responseStatus) !== 200 || !translated) throw new Error(responseDetails || 'MyMemory translation failed')
  const capitals = text.toUpperCase()
  if (translated === capitals && text !== capitals) throw new Error('MyMemory returned uppercase echo (failure signal)')
  const { match } = responseData
  return { translated, ...(typeof match === 'number' && { confidence: match }) }
})

export const libreTranslate = provider('libretranslate', async ({ text, from, to }) => {
  const { libreTranslateHost, libreTranslateKey } = translationSettings
  const body = { q: text, source: from, target: to, ...(libreTranslateKey && { api_key: libreTranslateKey }) }
  const address = `${libreTranslateHost}/translate`
  const answer = await askService<{ translatedText?: string }>('LibreTranslate', address, postJson(body))
  const { translatedText } = answer
  if (!translatedText) throw new Error('LibreTranslate translation failed')
  return { translated: translatedText }
})

/** For people who are signed in; the token comes from their account. */
export const amazonTranslate = (readToken: () => Promise<string | null>): TranslationProvider =>
  provider('amazontranslate', async (request) => {
    const token = await readToken()
    if (!token) throw new Error('Amazon Translate requires a signed-in account')
    const { text, from, to } = request
    const options = postJson({ text, from, to }, { Authorization: `Bearer ${token}` })
    const address = `${backendBase()}/api/translate`
    const answer = await askService<{ translated?: unknown }>('Amazon Translate', address, options)
    const { translated } = answer
    if (typeof translated !== 'string') throw new Error('Amazon Translate returned no translation')
    return { translated }
  })
