import { normalizePath, type CSSOptions } from 'vite'
import { mustFind } from './mustFind.ts'

// Build plugins that remove parts of Vuetify and of the fonts. They slow down every page, and no page needs them.

type StylePlugin = Extract<Extract<CSSOptions['postcss'], object>['plugins'], unknown[]>[number]

const changeStyles = (plugin: StylePlugin) => ({ config: () => ({ css: { postcss: { plugins: [plugin] } } }) })

const isFrom = (file: string) => (rule: { source?: { input: { file?: string } } }) => normalizePath(rule.source?.input.file ?? '').endsWith(file)
const isUtility = isFrom('vuetify/lib/styles/utilities.css')
const isColour = isFrom('vuetify/lib/styles/colors.css')

/**
 * Removes Vuetify's utility classes for different window widths, and the shades of its colours: most of all styles, for which the
 * first page would wait.
 */
export const unusedStyles = mustFind('remove-unused-styles', ['widths', 'shades'], (found) =>
  changeStyles({
    postcssPlugin: 'remove-unused-styles',
    AtRule: {
      media(rule) {
        if (!isUtility(rule) || !rule.params.includes('width')) return
        rule.remove()
        found('widths')
      },
    },
    Rule(rule) {
      if (!isColour(rule) || !/-(lighten|darken|accent)-\d/.test(rule.selector)) return
      rule.remove()
      found('shades')
    },
  }),
)

/**
 * Moves the fonts of other scripts out of the Latin ones' family. While a file of a family is missing, browsers search the system's
 * fonts for a substitute, again for each text size.
 */
export const otherScripts = mustFind('separate-other-scripts', ['other scripts'], (found) =>
  changeStyles({
    postcssPlugin: 'separate-other-scripts',
    AtRule: {
      'font-face'(rule) {
        rule.walkDecls('src', ({ value }) => {
          if (!/-(?!latin-wght)[\w-]+-wght-/.test(value)) return
          rule.walkDecls('font-family', (family) => {
            family.value = family.value.replace(/Variable(?! Others)/, '$& Others')
            if (family.value.includes(' Others')) found('other scripts')
          })
        })
      },
    },
  }),
)

/** Uses the WOFF file of the icon font in place of WOFF2, as browsers unpack it in half the time. */
export const quickSigns = mustFind('take-quick-signs', ['slow file'], (found) =>
  changeStyles({
    postcssPlugin: 'take-quick-signs',
    Declaration: {
      src(declaration) {
        const changed = declaration.value.replace(/url\("[^"]*material-icons\.woff2"\) format\("woff2"\), /, '')
        if (changed === declaration.value) return
        declaration.value = changed
        found('slow file')
      },
    },
  }),
)

/** Renders the progress bar of Vuetify's fields and cards only while they are loading, as it takes much of their time. */
export const idleLoaderRemover = mustFind('remove-idle-loaders', ['progress bar'], (found) => ({
  transform: {
    filter: { id: /vuetify\/lib\/composables\/loader\.js$/ },
    handler(code) {
      const changed = code.replace('_createVNode(VProgressLinear,', 'props.active && $&')
      if (changed !== code) found('progress bar')
      return { code: changed, map: null }
    },
  },
}))
