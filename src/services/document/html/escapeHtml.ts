const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

export const escapeHtml = (text: string): string => text.replace(/[&<>]/g, (character) => entities[character]!)
export const escapeAttribute = (text: string): string => text.replace(/[&<>"]/g, (character) => entities[character]!)
