export const noSlides = 'No slides found in this ProPresenter file'
export const counted = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`
