/** The build compiles the texts of a language. */
declare module '*.yaml' {
  const catalogue: import('./createMessages.ts').Catalogue
  export default catalogue
}
