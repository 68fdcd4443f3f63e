/** One of them makes a whole file of XML unreadable. PDF files leave them in their texts; a vertical tab breaks a line. */
export const withoutControls = (text: string): string => text.replaceAll('\v', '\n').replace(/[^\P{Cc}\n\t]/gu, '')
