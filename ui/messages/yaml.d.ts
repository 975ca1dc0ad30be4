/** The build compiles the texts of a language to a module. */
declare module '*.yaml' {
  const catalogue: import('./createMessages.ts').Catalogue
  export default catalogue
}
