import type { LanguageOption } from '../../model/records.ts'

export interface SupportedLanguage extends LanguageOption {
  flag: string
}
const table = `
en English|English|🇬🇧
es Spanish|Español|🇪🇸
fr French|Français|🇫🇷
de German|Deutsch|🇩🇪
pt Portuguese|Português|🇵🇹
it Italian|Italiano|🇮🇹
nl Dutch|Nederlands|🇳🇱
pl Polish|Polski|🇵🇱
ro Romanian|Română|🇷🇴
hu Hungarian|Magyar|🇭🇺
cs Czech|Čeština|🇨🇿
sv Swedish|Svenska|🇸🇪
no Norwegian|Norsk|🇳🇴
da Danish|Dansk|🇩🇰
fi Finnish|Suomi|🇫🇮
el Greek|Ελληνικά|🇬🇷
tr Turkish|Türkçe|🇹🇷
uk Ukrainian|Українська|🇺🇦
ru Russian|Русский|🇷🇺
ar Arabic|العربية|🇸🇦
fa Persian|فارسی|🇮🇷
he Hebrew|עברית|🇮🇱
hi Hindi|हिन्दी|🇮🇳
ta Tamil|தமிழ்|🇮🇳
zh Chinese|中文|🇨🇳
ja Japanese|日本語|🇯🇵
ko Korean|한국어|🇰🇷
vi Vietnamese|Tiếng Việt|🇻🇳
th Thai|ไทย|🇹🇭
id Indonesian|Bahasa Indonesia|🇮🇩
tl Tagalog|Tagalog|🇵🇭
sw Swahili|Kiswahili|🇰🇪
am Amharic|አማርኛ|🇪🇹
ht Haitian Creole|Kreyòl ayisyen|🇭🇹
`
export const supportedLanguages: readonly SupportedLanguage[] = table
  .trim()
  .split('\n')
  .map((row) => {
    const [name, nativeName, flag] = row.slice(3).split('|') as [string, string, string]
    return { code: row.slice(0, 2), name, nativeName, flag }
  })
