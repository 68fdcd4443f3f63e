declare module '*?script=HeskTileRenderer' {
  const text: string
  export default text
}
declare module '*?script=HeskSite' {
  const text: string
  export default text
}
