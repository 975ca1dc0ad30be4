import { takeReadmePicture } from './readme.ts'
import { takeTour } from './takeTour.ts'

// npm run pictures                takes the picture of the README anew
// npm run pictures -- de          takes every page and dialog in German, into dist/pictures/de
// npm run pictures -- de mods me  takes those with these first words in their names, such as mods-menu
// THEME=light SIZE=1920x1080 npm run pictures -- de  takes them in the light look, in a window of that size

const [language, ...wanted] = process.argv.slice(3)
if (language) await takeTour(language, wanted)
else await takeReadmePicture()
process.exit()
