/*
 * Answers two paths of the news host, the list and the one picture that all articles share, from
 * data built once per call.
 */
import { json } from './answer.ts'
import type { World } from './World.ts'

/** Serves the game's news, the newest first: an article with a simple picture for each title. */
export function serveNews(world: World, titles: string[]) {
  const picture =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9"><path fill="#79b" d="M0 0h16v9H0z"/><path fill="#4a4" d="M0 6h5v1h4V5h7v4H0z"/></svg>'
  // Months count from zero in `Date.UTC`, so the first title gets 2024-06-30 and the second
  // 2024-06-29. Day 0, at the 31st title, rolls back to 2024-05-31.
  const entries = titles.map((title, index) => ({
    title,
    category: 'Minecraft: Java Edition',
    tag: 'News',
    date: new Date(Date.UTC(2024, 5, 30 - index)).toISOString().slice(0, 10),
    text: `All about "${title}".`,
    newsPageImage: { url: '/images/news.svg', dimensions: { width: 16, height: 9 } },
    readMoreLink: 'https://www.minecraft.net/article',
  }))
  world.on('launchercontent.mojang.com', ({ url: { pathname } }) => {
    if (pathname === '/v2/news.json') return json({ version: 1, entries })
    return pathname === '/images/news.svg' ? { headers: { 'content-type': 'image/svg+xml' }, body: picture } : undefined
  })
}
