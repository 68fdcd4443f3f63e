export const ShowTools = () => null
