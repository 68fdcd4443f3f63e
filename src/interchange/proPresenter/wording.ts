export const noSlides = 'No slides found in this ProPresenter file'
