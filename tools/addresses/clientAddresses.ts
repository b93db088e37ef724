// Reads the addresses that the client's code asks for, also those put together from constants and helper functions.
import { posix } from 'node:path'
import ts from 'typescript'

/** Stands in an address for a value that only the running program knows, encoded as one segment. */
export const SEGMENT = '*'
/** Stands for any text, such as the parameter of a helper before its callers are known. */
export const UNKNOWN = '…'

export interface Address {
  file: string
  path: string
  /** Where the code names it beside the address. */
  method?: string
  /** The property whose value holds the address: the name of a method in a typed client. */
  row?: string
}

type Arguments = Map<string, string>

const methods = /^(GET|POST|PUT|PATCH|DELETE)$/
const DEEPEST_CALL = 6

const scriptOf = (file: string, text: string) =>
  file.endsWith('.vue') ? (/<script[^>]*>([\s\S]*?)<\/script>/.exec(text)?.[1] ?? '') : text

const isText = (node: ts.Node) =>
  ts.isStringLiteralLike(node) ||
  ts.isTemplateExpression(node) ||
  ts.isTaggedTemplateExpression(node) ||
  (ts.isBinaryExpression(node) && node.operatorToken.kind === ts.SyntaxKind.PlusToken)

const isHandedOver = (node: ts.Node) =>
  ts.isIdentifier(node) && (ts.isCallExpression(node.parent) || ts.isArrayLiteralExpression(node.parent))

/** The credits pages hand a request function around that takes a method and the path below "/api". */
const isBelowApi = ({ parent }: ts.Node, text: string) =>
  /^\/(?!api\/)/.test(text) &&
  ts.isCallExpression(parent) &&
  /(^|\.)(api|creditsRequest)$/.test(parent.expression.getText())

/** `['POST', path]`, `send('POST', path)` and `fetch(path, { method: 'PUT' })`. */
function methodBeside(node: ts.Node) {
  const { parent } = node
  const row = ts.isArrayLiteralExpression(parent)
    ? parent.elements
    : ts.isCallExpression(parent) && parent.arguments
  if (!row) return
  const named = row.filter(ts.isStringLiteral).find(({ text }) => methods.test(text))
  const options = row[row.indexOf(node as ts.Expression) + 1]?.getText() ?? ''
  return named?.text ?? /method: '(\w+)'/.exec(options)?.[1]
}

/** Every text with "/api/" in `sources`, which maps each file's path to its content. */
export function addressesIn(sources: Map<string, string>): Address[] {
  const files = new Map(
    [...sources].map(([file, text]) => [
      file,
      ts.createSourceFile(file, scriptOf(file, text), ts.ScriptTarget.Latest, true, ts.ScriptKind.TS),
    ]),
  )

  /** The constant's value or the function that `name` means at `place`, followed through imports. */
  function definitionOf(name: string, place: ts.Node | undefined): ts.Node | undefined {
    if (!place) return
    if (ts.isFunctionLike(place) && place.parameters.some((one) => one.name.getText() === name)) return
    for (const statement of ts.isBlock(place) || ts.isSourceFile(place) ? place.statements : []) {
      if (ts.isFunctionDeclaration(statement) && statement.name?.text === name) return statement
      if (ts.isVariableStatement(statement) && statement.declarationList.flags & ts.NodeFlags.Const) {
        const found = statement.declarationList.declarations.find((one) => one.name.getText() === name)
        if (found) return found.initializer
      }
      if (
        ts.isImportDeclaration(statement) &&
        statement.importClause?.getText().split(/\W+/).includes(name)
      ) {
        const from = statement.moduleSpecifier.getText().slice(1, -1)
        return definitionOf(name, files.get(posix.join(posix.dirname(place.getSourceFile().fileName), from)))
      }
    }
    return definitionOf(name, place.parent)
  }

  function calledBy(call: ts.CallExpression, given: Arguments, depth: number) {
    if (depth >= DEEPEST_CALL || !ts.isIdentifier(call.expression)) return
    const defined = definitionOf(call.expression.text, call)
    // A row of a typed client hands its arguments to the function that describes the request
    const found =
      defined && ts.isCallExpression(defined) ? defined.arguments.findLast(ts.isArrowFunction) : defined
    if (!found || !(ts.isFunctionDeclaration(found) || ts.isArrowFunction(found))) return
    const { parameters, body } = found
    const values = parameters.map(({ name, initializer }, place): [string, string] => {
      const value = call.arguments[place] ?? initializer
      return [name.getText(), value ? textOf(value, given, depth + 1) : UNKNOWN]
    })
    return body && { body, values: new Map(values) }
  }

  function textOf(node: ts.Node, given: Arguments, depth: number): string {
    const inner = (part: ts.Node) => textOf(part, given, depth)
    if (ts.isStringLiteralLike(node)) return node.text
    if (ts.isTaggedTemplateExpression(node)) return inner(node.template).replaceAll(UNKNOWN, SEGMENT)
    if (ts.isTemplateExpression(node))
      return (
        node.head.text + node.templateSpans.map((span) => inner(span.expression) + span.literal.text).join('')
      )
    if (ts.isBinaryExpression(node) && isText(node)) return inner(node.left) + inner(node.right)
    if (ts.isIdentifier(node)) {
      const value = !given.has(node.text) && depth < DEEPEST_CALL && definitionOf(node.text, node)
      return value ? textOf(value, given, depth + 1) : (given.get(node.text) ?? UNKNOWN)
    }
    if (!ts.isCallExpression(node)) return UNKNOWN
    if (node.expression.getText() === 'queryOf') return '?'
    if (node.expression.getText() === 'encodeURIComponent') return SEGMENT
    const called = calledBy(node, given, depth)
    return called ? textOf(called.body, called.values, depth + 1) : UNKNOWN
  }

  const found: Address[] = []
  function visit(node: ts.Node, given: Arguments, origin: ts.Node | undefined, depth: number) {
    const own =
      isText(node) || ts.isCallExpression(node) || isHandedOver(node) ? textOf(node, given, depth) : ''
    const text = isBelowApi(node, own) ? `/api${own}` : own
    if (text.includes('/api/')) {
      const place = origin ?? node
      const row = ts.findAncestor(place, ts.isPropertyAssignment)?.name.getText()
      // A constant may be only the beginning of addresses; each is found whole where the constant is used
      const path = ts.isVariableDeclaration(node.parent) ? text + UNKNOWN : text
      found.push({ file: place.getSourceFile().fileName, path, method: methodBeside(node), row })
      return
    }
    // A helper that is handed the end of an address puts the beginning before it
    const called = ts.isCallExpression(node) && calledBy(node, given, depth)
    if (
      called &&
      [...called.values.values()].some((value) => /^[\w/-]/.test(value) && !value.includes('/api/'))
    )
      visit(called.body, called.values, origin ?? node, depth + 1)
    node.forEachChild((child) => visit(child, given, origin, depth))
  }
  for (const file of files.values()) visit(file, new Map(), undefined, 0)
  return found
}
