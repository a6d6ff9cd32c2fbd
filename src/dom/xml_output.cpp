/*
 * Turns a node and all below it into text, depth first, in one string that the whole walk shares.
 * With a stream, the string goes out and is emptied whenever a node has ended and 16 KB or more
 * have gathered; without one it grows until the caller takes it. writeNode and writeElement call
 * each other for each level of the tree, so the stack grows with its depth. A caller with a stream
 * has to end with flush(): the last piece is still in the string, and the result tells whether
 * everything was taken.
 */
#include "dom/xml_output.h"

#include <string>

#include "core/text/char_classes.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "stream/stream.h"

namespace {

class TreeWriter {
public:
    // Without a stream, all that is written stays in text().
    TreeWriter(LVStream* stream, bool indent) : _stream(stream), _indent(indent) {}

    void writeNode(const ldomNode& node, uint8_t level)
    {
        writeIndentation(level);
        if (node.isElement())
            writeElement(node, level);
        else
            _text += node.textView();
        endLine();
        // Asked only after the node's end, so one long text can take the string well over the
        // limit before it goes out.
        if (_text.size() >= kPieceSize)
            flush();
    }

    // False when the stream has refused anything.
    bool flush()
    {
        if (_stream) {
            // After the first refusal nothing more is sent, but the string is still emptied, so
            // that the walk can run to its end without piling up text.
            _failed = _failed || _stream->WriteFully(_text.data(), uint32_t(_text.size())) != _text.size();
            _text.clear();
        }
        return !_failed;
    }

    std::string_view text() const { return _text; }

private:
    static constexpr size_t kPieceSize = 16 * 1024;

    // The root has no name, and so no tags.
    void writeElement(const ldomNode& element, uint8_t level)
    {
        const bool named = !element.elementName().isEmpty();
        const String8 name = string32ToUtf8(prefixedName(&element, element.namespaceId(), element.elementName()));
        if (named)
            _text.append("<").append(name.view());
        writeAttributes(element);
        if (element.childCount() == 0) {
            // A childless element whose name begins with a question mark, such as "?xml", has to
            // close with one too. The end of the line is left to writeNode.
            if (named)
                _text += name[0] == '?' ? "?>" : "/>";
            return;
        }

        if (named)
            _text += '>';
        endLine();
        for (int i = 0; const ldomNode* child = element.childAt(i); ++i)
            writeNode(*child, level + 1);
        writeIndentation(level);
        if (named)
            _text.append("</").append(name.view()).append(">");
    }

    void writeAttributes(const ldomNode& element)
    {
        for (int i = 0; i < element.attributeCount(); ++i) {
            _text.append(" ").append(string32ToUtf8(prefixedAttributeName(&element, i)).view());
            _text.append("=\"").append(string32ToUtf8(element.attributeValueAt(i)).view()).append("\"");
        }
    }

    void writeIndentation(uint8_t level)
    {
        // Two spaces a level: 6 at level 3.
        if (_indent)
            _text.append(2u * level, ' ');
    }

    void endLine()
    {
        if (_indent)
            _text += '\n';
    }

    LVStream* _stream;
    bool _indent;
    bool _failed = false;
    std::string _text;
};

} // namespace

bool writeNodeTree(LVStream& stream, const ldomNode* node, bool indent)
{
    TreeWriter writer(&stream, indent);
    // The indentation starts from the node's own level in its document, not from zero.
    writer.writeNode(*node, node->nodeLevel());
    return writer.flush();
}

String8 nodeTreeText(const ldomNode* node, bool indent)
{
    TreeWriter writer(nullptr, indent);
    writer.writeNode(*node, node->nodeLevel());
    String8 text;
    text.append(writer.text());
    return text;
}

bool ldomDocument::writeXmlDump(const LVStreamRef& stream, bool indent) const
{
    const ldomNode* root = rootElement();
    if (!stream || !root || root->childCount() == 0)
        return false;
    // The mark must be the first thing in the stream, so the tree follows only when the mark was
    // taken whole.
    return stream->WriteFully(kUtf8ByteOrderMark.data(), kUtf8ByteOrderMark.size()) == kUtf8ByteOrderMark.size() &&
           writeNodeTree(*stream, root, indent);
}

String32 prefixedName(const ldomNode* node, uint16_t namespaceId, const String32& name)
{
    // With the prefix "l" the name "href" becomes "l:href".
    const String32 prefix = node->document()->namespaceNames().nameOf(namespaceId);
    return prefix.isEmpty() ? name : prefix + U":" + name;
}

String32 prefixedAttributeName(const ldomNode* element, int index)
{
    const uint16_t namespaceId = element->attributeAt(index)->namespaceId;
    return prefixedName(element, namespaceId, element->attributeNameAt(index));
}
