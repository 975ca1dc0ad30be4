// Descriptions of a mod as authors write them: a README in Markdown, and HTML from a market's editor.

export const BANNER = 'https://pictures.example/banner.svg'
/**
 * An SVG 1200 wide and 300 high. Both descriptions show the banner at a height of 160, so its 4:1
 * shape makes it 640 wide.
 */
export const drawBanner = () =>
  '<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="300"><rect width="1200" height="300" fill="#2f6f8f"/><circle cx="600" cy="150" r="130" fill="#ffd866"/></svg>'

/**
 * Index 0 gives "Compatible Mod 1" and index 59 gives "Compatible Mod 60". Both descriptions
 * render this one list, so they name the same mods.
 */
const mods = Array.from({ length: 60 }, (_, index) => `Compatible Mod ${index + 1}`)

/**
 * Backticks of the Markdown are escaped, as a bare one would end the template literal. The blank
 * lines after the summary and before the closing details tag matter too: without them Markdown
 * treats the list between them as raw HTML and shows its hyphens as plain text.
 */
const markdown = `<p align="center"><img src="${BANNER}" height="160"></p>

Windmills turn wherever the wind blows. They grind wheat, saw planks and pump water, see
https://windmills.example/handbook/how-to-build-a-very-large-windmill-on-a-mountain-top.html

## Supported versions

| Minecraft | Version | Fabric | Forge | NeoForge | Status | Download |
| --- | --- | --- | --- | --- | --- | --- |
| 1.21.1 | 3.2.0 | Supported | Unsupported | Supported | Maintained | windmills-fabric-3.2.0 |
| 1.20.1 | 2.9.4 | Supported | Supported | Unsupported | Maintained | windmills-forge-2.9.4 |

## Settings

Set \`windSpeed\` in \`config/windmills.json\`:

\`\`\`json
{
  "windSpeed": 3,
  "biomes": ["minecraft:plains", "minecraft:windswept_hills", "minecraft:windswept_gravelly_hills"]
}
\`\`\`

<font color="#333333">Dark grey for a white page.</font> <font color="white">White for a dark one.</font>
<span style="color: #e03e2d">Red for a warning.</span> <span style="color: navy">Navy for a note.</span> <font color="yellow">Yellow, too.</font>

<details><summary>Mods that get along</summary>

${mods.map((name) => `- ${name}`).join('\n')}

</details>

<iframe width="560" height="315" src="https://www.youtube.com/embed/aBcDeFgHiJk" allowfullscreen></iframe>

> Windmills need four blocks of air on each side.
`

/**
 * Builds one table row, with the tag deciding between header cells (th) and data cells (td). The
 * width suits seven columns, as 7 × 14.2857% is just under 100%. Texts go in unescaped, so they
 * must be valid HTML themselves.
 */
const cells = (tag: string, texts: string[]) => `<tr>${texts.map((text) => `<${tag} style="width: 14.2857%;">${text}</${tag}>`).join('')}</tr>`

/**
 * The same content as the Markdown, but with colours, sizes and backgrounds as inline styles. The
 * second data row is written out by hand because it differs from what cells() builds: its
 * background is a bgcolor attribute and its cells have no width.
 */
const html = `<p style="text-align: center;"><img src="${BANNER}" alt="" height="160"></p>
<p><span style="color: #000000;">Windmills turn wherever the wind blows.</span> <span style="font-size: 14px; background-color: #ffffff; color: #24292f;">They grind wheat, saw planks and pump water.</span></p>
<h2><span style="color: #333333;">Supported versions</span></h2>
<table style="border-collapse: collapse; width: 100%; background-color: #ffffff;" border="1"><tbody>
${cells('th', ['Minecraft', 'Version', 'Fabric', 'Forge', 'NeoForge', 'Status', 'Download'])}
${cells('td', ['1.21.1', '3.2.0', 'Supported', 'Unsupported', 'Supported', 'Maintained', 'windmills-fabric-3.2.0'])}
<tr bgcolor="#eeeeee"><td>1.20.1</td><td>2.9.4</td><td>Supported</td><td>Supported</td><td>Unsupported</td><td>Maintained</td><td>windmills-forge-2.9.4</td></tr>
</tbody></table>
<h2>Settings</h2>
<pre class="language-json"><code>{
  "windSpeed": 3,
  "biomes": ["minecraft:plains", "minecraft:windswept_hills", "minecraft:windswept_gravelly_hills"]
}</code></pre>
<p><span style="color: #ffffff;">White for a dark page.</span> <span style="color: rgb(224, 62, 45);">Red for a warning.</span> <span style="color: #000080;">Navy for a note.</span> <span style="color: #ffff00;">Yellow, too.</span></p>
<div class="spoiler"><p>Mods that get along:</p><ul>${mods.map((name) => `<li>${name}</li>`).join('')}</ul></div>
<p><iframe src="https://www.youtube.com/embed/aBcDeFgHiJk?wmode=transparent" width="560" height="315" allowfullscreen="allowfullscreen"></iframe></p>
<blockquote><p>Windmills need four blocks of air on each side.</p></blockquote>`

/**
 * Both are plain strings, built once when the module loads. That is why mods and cells have to be
 * defined above the templates that use them.
 */
export const longText = { markdown, html }
