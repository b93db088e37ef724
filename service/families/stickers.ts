import { Hono } from 'hono'

/** The pack of faces that messages name in words; the pictures lie among the client's own files. */
export function stickers() {
  return new Hono().get('/download/pack_builtin_yellow/:id{s[0-9]{2}}', (c) =>
    c.redirect(`/stickers/yellow/${c.req.param('id')}.svg`, 301),
  )
}
