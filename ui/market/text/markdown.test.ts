// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { useMarkdown } from './useMarkdown.ts'

/**
 * Attributes that each remaining link gets, in the order in which they are rendered, as whole
 * strings are compared.
 */
const LINK = 'target="browser" rel="noopener noreferrer"'

// Refused links keep their text in a span. A tag without attribute values is escaped if its name
// is unknown or of no use alone, so `<object data="a">` stays and `<name>` becomes text.
test.each([
  ['[a](https://a.test/x)', `<a href="https://a.test/x" ${LINK}>a</a>`],
  ['see https://a.com', `see <a href="https://a.com" ${LINK}>https://a.com</a>`],
  ['[a](http://localhost:25555/x) [b](https://b.test)', `<span>a</span> <a href="https://b.test" ${LINK}>b</a>`],
  ['[a](http://launcher/v1) [b](http://127.0.0.1/) [c](http://[::1]/)', '<span>a</span> <span>b</span> <span>c</span>'],
  ['[a](page.html) [b](ftp://b.test)', '<span>a</span> <span>b</span>'],
  ['a -- b <b>c</b>', 'a – b <b>c</b>'],
  ['/home <name> <Time>', '/home &lt;name&gt; &lt;Time&gt;'],
  ['<svg width="8"></svg> <object data="a"></object>', '<svg width="8"></svg> <object data="a"></object>'],
  ['<input type="text"> List<String>', '<input type="text"> List&lt;String&gt;'],
])('%s', (text, html) => {
  expect(useMarkdown().render(text)).toBe(`<p>${html}</p>\n`)
})
