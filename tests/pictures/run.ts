import { takeReadmePicture } from './readme.ts'
import { takeTour } from './takeTour.ts'

// npm run pictures                updates the picture in the README
// npm run pictures -- de          takes pictures of every page and dialog in German, into dist/pictures/de
// npm run pictures -- de mods me  takes only pictures whose names start with one of these words, such as mods-menu
// THEME=light SIZE=1920x1080 npm run pictures -- de  uses the light theme and a window of this size

const [language, ...wanted] = process.argv.slice(3)
if (language) await takeTour(language, wanted)
else await takeReadmePicture()
process.exit()
