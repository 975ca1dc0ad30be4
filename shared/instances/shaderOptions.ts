/** Content of `optionsshaders.txt`. */
export interface ShaderOptions {
  /** File name of the selected shader pack. Empty: none. */
  shaderPack: string
  [option: string]: string
}

export function parseShaderOptions(text: string): ShaderOptions {
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
  const options = Object.fromEntries(
    lines.map((line) => {
      const [name, ...value] = line.split('=')
      return [name, value.join('=')]
    }),
  )
  return { ...options, shaderPack: options.shaderPack || '' }
}
