import { getBearerToken, getValidBearerToken, onAccountSessionChange } from '../account/index.ts'
import { supportedLanguages, type SupportedLanguage } from './languages.ts'
import { amazonTranslate, libreTranslate, myMemory, translationSettings } from './providers.ts'
import { TranslationRegistry, type TranslationMode, type TranslationResult } from './TranslationRegistry.ts'

export const translationRegistry = new TranslationRegistry()
if (translationSettings.libreTranslateHost) translationRegistry.register(libreTranslate)
translationRegistry.register(myMemory)

const ofAccount = amazonTranslate(getValidBearerToken)
/** Who signs in has the account's own service in front of the public ones. */
function followAccount(): void {
  if (getBearerToken()) translationRegistry.register(ofAccount, { priority: true })
  else translationRegistry.unregister(ofAccount.id)
}
followAccount()
onAccountSessionChange(followAccount)

/** Every translation in the program comes through here. */
export const translateText = (
  text: string,
  to: string,
  from: string,
  options: { mode?: TranslationMode } = {},
): Promise<TranslationResult> => translationRegistry.translate({ text, from, to }, options)

const translate = (text: string, to: string, from = 'en') => translateText(text, to, from)
const find = (code: string) => supportedLanguages.find((language) => language.code === code)

export const TranslationService = {
  translate,
  translateWithMyMemory: translate,
  translateWithLibreTranslate: translate,
  translateBatch: (texts: readonly string[], to: string, from = 'en', delayMs = 300): Promise<TranslationResult[]> =>
    translationRegistry.translateBatch(
      texts.map((text) => ({ text, from, to })),
      { delayMs },
    ),
  getSupportedLanguages: (): readonly SupportedLanguage[] => supportedLanguages,
  getFlag: (code: string): string => find(code)?.flag ?? '',
  isSupported: (code: string): boolean => find(code) !== undefined,
}
