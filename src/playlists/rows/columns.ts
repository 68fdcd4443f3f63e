/** The widths that rows, their heading and the row for typing share. */
export const columns = { symbol: 28, start: 48, length: 52, trailing: 60 }
export const rowGap = 1.25
export const figures = { fontVariantNumeric: 'tabular-nums', color: 'var(--text-secondary)' }
