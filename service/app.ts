/*
 * Builds the Hono app that answers for the whole service, handing the one shared `service` object
 * to nearly every family of routes. Start-up work runs first, then the guards are registered, then
 * the families, and last the answer for unknown paths. Hono tries handlers in the order of their
 * registration, so that order is part of the behaviour: a guard covers just what is registered
 * after it. A request under /api or /outside passes the guards, reaches the first handler that
 * answers, and goes back out through the header middleware. Errors thrown on the way end in one
 * handler, which turns them into JSON refusals.
 */
import { Hono } from 'hono'
import { HTTPException } from 'hono/http-exception'
import { routePath } from 'hono/route'
import { messengerAddress } from '../contract/account/channels.ts'
import { roleFolder } from '../contract/characters/plaza.ts'
import { ModelFailure } from './engines/engines.ts'
import { agents } from './families/agents.ts'
import { accountData } from './families/backup/accountData.ts'
import { cleanUpAfterKill } from './families/backup/accountErasure.ts'
import { backup } from './families/backup/backup.ts'
import { badges } from './families/badges/badges.ts'
import { answerChannels } from './families/channels/incoming.ts'
import { qq } from './families/channels/qq.ts'
import { wechat } from './families/channels/wechat.ts'
import { chat } from './families/chat/chat.ts'
import { refundLostTurns } from './families/chat/conversations.ts'
import { greeting } from './families/chat/greeting.ts'
import { coinShops } from './families/coins/shops.ts'
import { starWallet } from './families/coins/wallet.ts'
import { credits } from './families/credits/credits.ts'
import { dailyTaskProgress } from './families/dailyTaskProgress.ts'
import { developer } from './families/developer.ts'
import { diagnostics } from './families/diagnostics.ts'
import { files } from './families/files.ts'
import { gameDownloads } from './families/games/downloads.ts'
import { groupChat } from './families/groupChat/groupChat.ts'
import { health } from './families/health.ts'
import { image } from './families/image/image.ts'
import { chatImport } from './families/imports/chatImport.ts'
import { imports } from './families/imports/imports.ts'
import { life } from './families/life/life.ts'
import { keepMemories } from './families/memories/automaticMemory.ts'
import { agentMemories, userMemories } from './families/memories/memories.ts'
import { moments } from './families/moments/moments.ts'
import { music } from './families/music/music.ts'
import { persona } from './families/persona/persona.ts'
import { roleFileGuard } from './families/plaza/access.ts'
import { openingLine } from './families/plaza/openingLine.ts'
import { plaza } from './families/plaza/plaza.ts'
import { seededObjects } from './families/plaza/seededObjects.ts'
import { privateChat } from './families/privateChat/privateChat.ts'
import { weather } from './families/privateChat/weather.ts'
import { idleTalk } from './families/proactive/idleTalk.ts'
import { proactive } from './families/proactive/proactive.ts'
import { safety } from './families/safety/safety.ts'
import { server } from './families/server/server.ts'
import { services } from './families/services/services.ts'
import { settings } from './families/settings/settings.ts'
import { skills } from './families/skills/skills.ts'
import { market } from './families/stickers/market.ts'
import { stickers } from './families/stickers/stickers.ts'
import { story } from './families/story/story.ts'
import { feedback } from './families/support/feedback.ts'
import { textGameRoutes } from './families/textGames/textGames.ts'
import { appUpdate } from './families/updates/appUpdate.ts'
import { frontendUpdate } from './families/updates/frontendUpdate.ts'
import { contextTier } from './families/user/contextTier.ts'
import { userCover } from './families/user/cover.ts'
import { user } from './families/user/user.ts'
import { version } from './families/version.ts'
import { chatVoice } from './families/voice/chatVoice.ts'
import { voiceStudio } from './families/voice/studio/studio.ts'
import { voice } from './families/voice/voice.ts'
import { type AuthEnv, authenticate } from './guards/authentication.ts'
import { ownPages } from './guards/ownPages.ts'
import { refusalBody, reportFailure } from './guards/refusal.ts'
import { answerRepeats } from './guards/repeats.ts'
import { limitBody } from './guards/requestBody.ts'
import { waitForBulkWork } from './guards/waitForBulkWork.ts'
import { refundAbandonedWork } from './money/charges.ts'
import { cloud } from './outside/cloud.ts'
import { stockGameShelf } from './outside/gameShelf.ts'
import { messengerPages } from './outside/messenger/routes.ts'
import { payment, paymentAddress } from './outside/payment.ts'
import { stockMusic, stockMusicAddress } from './outside/stockMusic.ts'
import { stockPictures } from './outside/stockPictures.ts'
import { storage, storageAddress } from './outside/storage.ts'
import type { Service } from './service.ts'
import { diagnostics as records } from './store/diagnostics.ts'
import { isDiskFull } from './wrongSetting.ts'

export function createApp(service: Service) {
  // AuthEnv types the values kept on the request's context, among them the `account` that the
  // error handler reads.
  const app = new Hono<AuthEnv>()
  // These six calls belong to the creation of an app, not to a request. They are made before the
  // app is returned, so no request of this app can come ahead of them. Another createApp with the
  // same service makes them again, as the tests do when they list the routes.
  refundAbandonedWork(service)
  refundLostTurns(service)
  cleanUpAfterKill(service)
  answerChannels(service)
  keepMemories(service)
  stockGameShelf(service)

  // Registered first, so it wraps everything below, and the header is set after `next()`, when the
  // response exists. Hono turns an Error thrown further in into the error handler's response
  // before `next()` returns, so refusals and 500s get the header as well.
  app.use('*', async (c, next) => {
    await next()
    // Not `c.header`: at this point it would copy the response into a stream, which is far slower to send
    c.res.headers.set('x-content-type-options', 'nosniff')
  })
  // The two prefixes don't overlap, so a request runs through this chain once. A route mounted
  // under any other prefix would get none of these guards, the login included.
  for (const path of ['/api/*', '/outside/*']) {
    app.use(path, ownPages(service))
    // Stands ahead of authentication, so the body limit also applies to requests without a login.
    app.use(path, limitBody)
    // The three run from left to right: a request that `authenticate` turns away reaches neither
    // of the other two. A new route therefore asks for a login unless `authenticate` lets its path
    // through, and app.test.ts fails for an open route that its list of public ones lacks.
    app.use(path, authenticate(service), waitForBulkWork(service), answerRepeats(service))
  }

  // `route` copies the routes that the family has at this moment, so each factory must return its
  // app complete. Several families share a prefix, such as /api/agent or plain /api. If two of
  // them have patterns that fit the same path and method, the one mounted earlier gets the request
  // first, so check for such overlaps before moving a line.
  app.route('/api/server', server(service))
  app.route('/api/server/plaza', plaza(service))
  app.route('/api/agent', openingLine(service))
  app.route('/api/user', user(service))
  app.route('/api', credits(service))
  app.route('/api/afdian', dailyTaskProgress(service))
  app.route('/api/achievements', badges(service))
  app.route('/api/feedback', feedback(service))
  app.route('/api/moments', userCover(service))
  app.route('/api/user', accountData(service))
  app.route('/api/backup', backup(service))
  app.route('/api/settings', settings(service))
  app.route('/api/user/context-tier', contextTier(service))
  app.route('/api/services', services(service))
  app.route('/api/app', appUpdate(service))
  app.route('/api/frontend', frontendUpdate(service))
  app.route('/api', developer(service))
  app.route('/api/health', health())
  app.route('/api/diagnostics', diagnostics(service))
  app.route('/api/agent/profile', agents(service))
  app.route('/api/agent', persona(service))
  app.route('/api/agent', idleTalk(service))
  app.route('/api/proactive', proactive(service))
  app.route('/api/wechat', wechat(service))
  app.route('/api/qq', qq(service))
  app.route('/api/skills', skills(service))
  app.route('/api/chat', chat(service))
  app.route('/api/chat', chatVoice(service))
  app.route('/api/mimo-tts', voice(service))
  app.route('/api/mimo-tts', voiceStudio(service))
  app.route('/api/image', image(service))
  app.route('/api/music', music(service))
  app.route('/api/files', files(service))
  app.route('/api/games', gameDownloads(service))
  app.route('/api/games-text', textGameRoutes(service))
  app.route('/api/market', market(service))
  app.route('/api/stickers', stickers(service))
  app.route('/api/safety', safety(service))
  app.route('/api/agent', greeting(service))
  app.route('/api/agent', privateChat(service))
  app.route('/api/groupchat', groupChat(service))
  app.route('/api/user/weather', weather(service))
  app.route('/api/agent', life(service))
  app.route('/api', starWallet(service))
  app.route('/api', coinShops(service))
  app.route('/api/moments', moments(service))
  app.route('/api/import', imports(service))
  app.route('/api/chat-import', chatImport(service))
  app.route('/api/user-memories', userMemories(service))
  app.route('/api/agent-memories', agentMemories(service))
  app.route('/api/story', story(service))
  app.route('/api/version', version(service))

  app.route('/outside/cloud', cloud(service))
  app.route(messengerAddress, messengerPages(service))
  app.route(paymentAddress, payment(service))
  app.route(stockMusicAddress, stockMusic())
  // `roleFolder` gets the text ':id' instead of a real id, so the function that names a role's
  // folder also yields the route pattern, with the id as a path parameter. The guard must stay
  // above the storage routes: a handler that answers ends the chain, and a guard registered after
  // it would not be asked.
  app.use(`${storageAddress}/${roleFolder(':id')}/*`, roleFileGuard(service))
  app.route(storageAddress, storage(service, seededObjects(service)))
  // Comes after the storage routes, so it sees just the requests that they pass on instead of
  // answering.
  app.use(`${storageAddress}/*`, stockPictures)

  // Must stay last, since `all` matches each method and would answer in place of any route
  // registered below it. It gives unknown paths the same JSON shape as other refusals, where
  // Hono's own 404 is plain text. Being registered for all methods, it is left out of the route
  // walk in app.test.ts, like the middleware.
  for (const path of ['/api/*', '/outside/*']) {
    app.all(path, (c) => c.json(refusalBody('没有这个接口'), 404))
  }
  // The cases go from expected to unexpected. The first two send the failure's own message to the
  // client, so whoever throws them must word it for the user.
  app.onError((failure, c) => {
    // A deliberate refusal keeps the status it was thrown with and is neither reported nor
    // recorded.
    if (failure instanceof HTTPException) return c.json(refusalBody(failure.message), failure.status)
    // 502 because the fault lies with a model that the service called, not with the request.
    if (failure instanceof ModelFailure) return c.json(refusalBody(failure.message), 502)
    // Anything else is unexpected: the client gets the text that `reportFailure` returns, not the
    // raw message of the failure.
    const error = reportFailure(failure)
    // The route's pattern, since a path can hold a secret and every account sees the failures that belong to none
    const source = `${c.req.method} ${routePath(c)}`
    // Recording writes to the store, which needs disk space itself, so a full disk is left out: a
    // second failure here would replace the reply below. The source reads like "POST
    // /api/chat/:slug/send", and the account is undefined if the request failed before one was
    // set.
    if (!isDiskFull(failure))
      service.store.use(records).noteFailure(c.get('account'), source, failure, service.now())
    return c.json(refusalBody(error), 500)
  })
  return app
}
